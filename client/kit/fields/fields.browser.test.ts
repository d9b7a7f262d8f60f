/*
 * Drives the tag field in a real browser, with real focus, keys and clicks. Unlike a mere
 * recorder, the parent here acts on what it is told: a commit splits the text into tags and
 * empties the input, and a removal drops one tag. The tests then read the tags, the typed text and
 * the focused element together, as a mistake often shows in only one of them.
 */
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createApp, h, nextTick, ref } from 'vue'
import '@/kit/styles/tokens.css'
import { loadLocale } from '@/locales'
import TagField from './TagField.vue'

const typed = ref('')
const tags = ref<string[]>([])
const input = () => page.getByRole('textbox')
/**
 * An input has no text content, so its tag name `INPUT` is given instead.
 */
const focusedName = () => document.activeElement?.textContent || document.activeElement?.tagName

function commit(pasted = ''): void {
  // Leaves `;` alone although the field is given it as a separator, so `th;ree` staying whole
  // shows that typing the sign ended nothing. Empty pieces, as after a last comma, are dropped.
  const texts = (typed.value + pasted).split(/[,\n]/).filter(Boolean)
  tags.value = [...tags.value, ...texts]
  typed.value = ''
}

beforeEach(async () => {
  await loadLocale()
  typed.value = ''
  tags.value = ['one', 'two']
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => [
    h(TagField, {
      label: 'Words',
      separators: /[,;\n]/,
      tags: tags.value.map((text) => ({ text })),
      modelValue: typed.value,
      'onUpdate:modelValue': (text: string) => (typed.value = text),
      onCommit: commit,
      // Goes by position, so of two tags with one text only the chosen one would go.
      onRemove: (index: number) => (tags.value = tags.value.filter((_, at) => at !== index)),
    }),
    h('button', 'Elsewhere'),
  ])
  app.mount(host)
  onTestFinished(() => {
    app.unmount()
    host.remove()
  })
})

it.each([
  ['a comma', async () => userEvent.keyboard('th;ree,')],
  ['Enter', async () => userEvent.keyboard('th;ree{Enter}')],
  ['Tab, which goes on', async () => userEvent.keyboard('th;ree{Tab}')],
  [
    'a press elsewhere',
    async () => userEvent.keyboard('th;ree').then(() => page.getByText('Elsewhere').click()),
  ],
])('makes a tag of what was typed at %s, and at no other sign', async (_, act) => {
  await input().click()
  await act()
  await expect.poll(() => tags.value).toEqual(['one', 'two', 'th;ree'])
  await expect.element(input()).toHaveValue('')
})

it('joins a pasted list to what was typed, and draws nothing of it in the input', async () => {
  await input().click()
  await userEvent.keyboard('th')
  const clipboardData = new DataTransfer()
  // Joined to the typed `th` this is `three`, a line break and `four`, which makes two tags.
  clipboardData.setData('text/plain', 'ree\nfour')
  input()
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  await expect.poll(() => tags.value).toEqual(['one', 'two', 'three', 'four'])
  await expect.element(input()).toHaveValue('')
})

it('keeps what is half typed while its author visits another window or one of the tags', async () => {
  await input().click()
  await userEvent.keyboard('thr')
  // What the browser tells when the window loses the focus: the input stays the active element.
  input()
    .element()
    .dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  // The arrow leads to the last tag only from the start of the text, so Home comes first.
  await userEvent.keyboard('{Home}{ArrowLeft}')
  expect([focusedName(), typed.value, tags.value.length]).toEqual(['two', 'thr', 2])
})

it('is worked on by keys alone', async () => {
  await input().click()
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  expect(focusedName()).toBe('one')
  await userEvent.keyboard('{Delete}')
  // After the removal the focus moves to the neighbour instead of being lost with the tag.
  expect([tags.value, focusedName()]).toEqual([['two'], 'two'])
  await userEvent.keyboard('{ArrowRight}')
  expect(focusedName()).toBe('INPUT')
  await userEvent.keyboard('{Backspace}')
  await nextTick()
  expect([tags.value, focusedName()]).toEqual([[], 'INPUT'])
})

it('removes a tag by its named button without taking the focus from whoever types', async () => {
  await input().click()
  await userEvent.keyboard('thr')
  await page.getByRole('button', { name: 'Delete one' }).click()
  // The typed `thr` is neither committed nor cleared, as it would be if the click had taken the
  // focus away.
  expect([tags.value, typed.value, focusedName()]).toEqual([['two'], 'thr', 'INPUT'])
})
