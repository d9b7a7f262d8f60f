import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { type FakeAnswer, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { keywordTags, storeTags } from './keywordList'
import { useKnowledgeEditor } from './useKnowledgeEditor'

const syncEnterpriseConfig = vi.hoisted(() => vi.fn<(config: object, id: unknown) => void>())
vi.mock(import('@/features/assistant'), async (original) => ({
  ...(await original()),
  useAiConfigStore: (() => ({ syncEnterpriseConfig })) as never,
}))

const STORED = ok({ keywords: 'handover', context: 'Warehouses' })
const enterpriseId = ref(7)
let scope: ReturnType<typeof effectScope>
let answerLate: ((answer: FakeAnswer) => void) | undefined
const late = () => new Promise<FakeAnswer>((resolve) => (answerLate = resolve))
const openEditor = () => scope.run(() => useKnowledgeEditor(() => enterpriseId.value))!

beforeEach(() => {
  setActivePinia(createPinia())
  useAccountContextStore().contexts = [{ contextType: 'enterprise', enterpriseId: 7, role: 1, current: true }]
  enterpriseId.value = 7
  answerLate = undefined
  scope = effectScope()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

const long = (length: number): string => 'x'.repeat(length)

it.each([
  ['pairs, tidied', [' MRI=scan ', 'b'], 'MRI = scan,b', []],
  ['broken pairs', ['=x', 'x=', 'a=b=c', 'ok'], 'ok', [/left side/, /right side/, /multiple/]],
  ['exactly as much as fits', [long(2998), 'a'], `${long(2998)},a`, []],
  ['too much', [long(2996), 'ab cd', 'e'], `${long(2996)},ab`, [/3000/]],
  ['no half of a character', [long(2998), '𠮷'], long(2998), [/3000/]],
])('stores %s', (_name, tags, keywords, warnings) => {
  expect(storeTags(tags)).toEqual({ keywords, warnings: warnings.map((one) => expect.stringMatching(one)) })
})

it('shows what is stored, also what could not be entered', () => {
  expect(keywordTags('a=b, ,a=b=c')).toEqual(['a = b', 'a=b=c'])
})

it('cannot overwrite what it has failed to load', async () => {
  const service = fakeService(refused(1), STORED)
  const editor = openEditor()
  await vi.waitUntil(() => editor.state.value === 'error')
  editor.context.value = 'x'
  await editor.save()
  expect([editor.mayEdit.value, service.calls.length]).toEqual([false, 1])
  await editor.load()
  expect([editor.mayEdit.value, editor.context.value]).toEqual([true, 'Warehouses'])
})

it('counts as saved only what was sent', async () => {
  fakeService(STORED, late)
  const editor = openEditor()
  await vi.waitUntil(() => editor.mayEdit.value)
  editor.typed.value = 'Kestrel'
  const saving = editor.save()
  editor.context.value = 'Typed meanwhile'
  ;(await vi.waitUntil(() => answerLate))(ok())
  await saving
  expect(editor.isChanged.value).toBe(true)
  expect(syncEnterpriseConfig).toHaveBeenLastCalledWith(
    { keywords: 'handover,Kestrel', context: 'Warehouses' },
    7,
  )
})

it('gives back what was not saved before, and nothing once it is', async () => {
  fakeService(STORED, ok({ keywords: 'handover,dock', context: 'Warehouses' }), ok(), STORED)
  const editor = openEditor()
  await vi.waitUntil(() => editor.mayEdit.value)
  editor.context.value = 'Half typed'
  scope.stop()

  scope = effectScope()
  const again = openEditor()
  await vi.waitUntil(() => again.mayEdit.value)
  expect([again.keywords.value, again.context.value, again.isChanged.value]).toEqual([
    'handover,dock',
    'Half typed',
    true,
  ])
  await again.save()
  scope.stop()

  scope = effectScope()
  const last = openEditor()
  await vi.waitUntil(() => last.mayEdit.value)
  expect(last.context.value).toBe('Warehouses')
})

it("drops the former organisation's answer", async () => {
  fakeService(late, STORED)
  const editor = openEditor()
  const answerFormer = await vi.waitUntil(() => answerLate)
  enterpriseId.value = 8
  await vi.waitUntil(() => editor.mayEdit.value)
  answerFormer(ok({ keywords: 'secret' }))
  await new Promise((resolve) => setTimeout(resolve))
  expect(editor.tags.value).toEqual(['handover'])
})
