/*
 * Runs the keyword editing without a component, against the real config store and a fixture that
 * answers its requests. `open` fills the store, collects the notices and makes a first editing;
 * `visit` makes a further one, as when the editor is opened again. The tests then set the draft,
 * commit, and compare what was sent with what stayed typed.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { computed, effectScope } from 'vue'
import { toast } from '@/kit/toast'
import { useAiConfigStore } from '../config/store'
import { createAssistantFixture, refuse } from '../testing/assistantFixture'
import { useKeywordEditing } from './useKeywordEditing'

const ADD = 'POST /user/ai-config/keywords'

function open(stored: string) {
  const fixture = createAssistantFixture({ [ADD]: () => ({ keywords: stored }) })
  useAiConfigStore().applyKeywords({ keywords: stored })
  const toasts: unknown[] = []
  for (const kind of ['info', 'warning'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => toasts.push(text) as never)
  }
  const no = computed(() => false)
  const base = { isEnterprise: no, isLocked: no, isReadOnly: no, explainReadOnly() {}, async choose() {} }
  // Owns the watchers that a component would otherwise own, so they stop with the test.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const visit = () => scope.run(() => useKeywordEditing(base))!
  return { ...fixture, toasts, visit, editing: visit() }
}

// A draft kept by one test must not turn up as typed text in the next.
beforeEach(() => localStorage.clear())

// The limit counts the stored text too: `foo,` and 1996 letters make exactly 2000 and pass, while
// `foo,y,` and 1995 letters make 2001 and are refused. A duplicate is still sent, and the notice
// follows once it is saved.
it.each([
  [
    'a = b, c=d，e,',
    [{ hotWord: 'a', targetWord: 'b' }, { hotWord: 'c', targetWord: 'd' }, { hotWord: 'e' }],
    '',
  ],
  ['a,b=c=d', undefined, 'multiple equal signs'],
  ['Foo', [{ hotWord: 'Foo' }], 'Duplicate keywords'],
  ['x'.repeat(1996), [{ hotWord: 'x'.repeat(1996) }], ''],
  ['y,' + 'x'.repeat(1995), undefined, 'cannot exceed 2000'],
])('commits typed keywords whole or not at all (%#)', async (typed, entries, notice) => {
  const { editing, sent, toasts } = open('foo')
  editing.draft.value = typed
  await editing.commitDraft()
  expect(sent(ADD)).toEqual(entries ? [{ entries }] : [])
  expect(toasts).toEqual(notice ? [expect.stringContaining(notice)] : [])
})

it('takes a pasted list whole, or names what is wrong in it and keeps what was typed', async () => {
  const { editing, sent, toasts } = open('foo')
  editing.draft.value = 'typed'
  // The leading separator ends `typed`, so the list has three pieces and the notice must name the
  // faulty one.
  await editing.commitDraft('; a\nb=c=d')
  expect([sent(ADD), editing.draft.value]).toEqual([[], 'typed'])
  expect(toasts).toEqual([expect.stringMatching(/^b=c=d: /)])
  await editing.commitDraft('; a\nb=c')
  expect(sent(ADD)).toEqual([
    { entries: [{ hotWord: 'typed' }, { hotWord: 'a' }, { hotWord: 'b', targetWord: 'c' }] },
  ])
})

it('brings back a tag and typed text that the service did not take', async () => {
  const { editing, answers } = open('foo,bar')
  // Not awaited yet: the tag is hidden while its removal is on its way, and returns when that ends
  // with the store unchanged.
  const removal = editing.remove({ hotWord: 'foo' })
  expect(editing.tags.value.map(({ text }) => text)).toEqual(['bar'])
  await removal
  expect(editing.tags.value).toHaveLength(2)

  answers[ADD] = refuse
  editing.draft.value = 'first,'
  const commit = editing.commitDraft()
  // The commit has already emptied the draft, so this is new text. The refused `first` is put back
  // before it.
  editing.draft.value += 'sec'
  await commit
  expect(editing.draft.value).toBe('first,sec')
})

it('keeps a half typed keyword, and one that is on its way, for the next visit', async () => {
  const { editing, visit, answers } = open('foo')
  // Never answered, so `first` stays among the texts being sent while `sec` is typed.
  answers[ADD] = () => new Promise(() => {})
  editing.draft.value = 'first'
  void editing.commitDraft()
  editing.draft.value = 'sec'
  expect(visit().draft.value).toBe('first,sec')
})
