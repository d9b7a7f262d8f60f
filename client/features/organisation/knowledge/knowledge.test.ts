/*
 * Runs the knowledge editor against a fake service, and checks how tags are turned into the stored
 * keyword string and back. A test opens an editor inside an effect scope, changes its fields, and
 * reads either the stored object or the editor's refs. Stopping the scope stands for leaving the
 * page, and opening another editor afterwards shows what the draft in local storage brought back.
 * Answers listed for the service are used up in order, so each list has to match the requests the
 * editor makes: one for a load, two for a save, which reads again before it posts.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { type FakeAnswer, fakeService, ok, refused, tokenOf } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { keywordTags, storeTags } from './keywordList'
import { useKnowledgeEditor } from './useKnowledgeEditor'

/**
 * Mock factories are lifted above the imports, so the spy they use has to be created as early.
 */
const syncEnterpriseConfig = vi.hoisted(() => vi.fn<(config: object, id: unknown) => void>())
// Just the store is replaced. The editor still needs the real keyword parsing and merging from
// this module.
vi.mock(import('@/features/assistant'), async (original) => ({
  ...(await original()),
  useAiConfigStore: (() => ({ syncEnterpriseConfig })) as never,
}))

const STORED = ok({ keywords: 'handover', context: 'Warehouses' })
const enterpriseId = ref(7)
let scope: ReturnType<typeof effectScope>
let answerLate: ((answer: FakeAnswer) => void) | undefined
/**
 * Leaves a request unanswered until the test calls `answerLate`. That is set when the request
 * arrives, so waiting for it also proves that the request is on its way.
 */
const late = () => new Promise<FakeAnswer>((resolve) => (answerLate = resolve))
const openEditor = () => scope.run(() => useKnowledgeEditor(() => enterpriseId.value))!

/** What the organisation has, whoever saves. */
function storeKnowledge(keywords: string, context: string) {
  // One live object: a post writes into it, and a test changes it directly to act as somebody else
  // who saved in between.
  const stored = { keywords, context }
  fakeService(({ method, data }) => {
    if (method === 'post') Object.assign(stored, JSON.parse(data as string))
    return ok(stored)
  })
  return stored
}
async function openReady() {
  const editor = openEditor()
  await vi.waitUntil(() => editor.mayEdit.value)
  return editor
}

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 3 }), userId: '3', region: 'global' })
  useAccountContextStore().contexts = [{ contextType: 'enterprise', enterpriseId: 7, role: 1, current: true }]
  enterpriseId.value = 7
  // A resolver left from the test before would end the wait for `answerLate` too early.
  answerLate = undefined
  scope = effectScope()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A real one would outlive the page.
  vi.spyOn(toast, 'success').mockReturnValue(undefined as never)
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

const long = (length: number): string => 'x'.repeat(length)

// The separating comma counts towards the 3000: 2998 + 1 + 1 just fits. The last character is two
// UTF-16 units long, so 2998 + 1 + 2 is one too many, and it is dropped whole together with its
// comma.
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
  // Still one call, the failed load: `save` gave up before it sent anything.
  expect([editor.mayEdit.value, service.calls.length]).toEqual([false, 1])
  await editor.load()
  expect([editor.mayEdit.value, editor.context.value]).toEqual([true, 'Warehouses'])
})

it('counts as saved only what was sent', async () => {
  fakeService(STORED, STORED, late)
  const editor = await openReady()
  editor.typed.value = 'Kestrel'
  const saving = editor.save()
  const answerSave = await vi.waitUntil(() => answerLate)
  // The text to send was fixed before the post began, so this edit is missing from it and must
  // still count as a change afterwards.
  editor.context.value = 'Typed meanwhile'
  answerSave(ok())
  await saving
  expect(editor.isChanged.value).toBe(true)
  expect(syncEnterpriseConfig).toHaveBeenLastCalledWith(
    { keywords: 'handover,Kestrel', context: 'Warehouses' },
    7,
  )
})

it('lays what was left unsaved on what is stored by now, and forgets it once it is saved', async () => {
  const stored = storeKnowledge('handover,site plan', 'Warehouses')
  const editor = await openReady()
  editor.context.value = 'Half typed'
  editor.removeTag(1)
  editor.typed.value = 'Kest'
  // No save and no waiting: the draft is written synchronously with each change, so it is complete
  // by now.
  scope.stop()
  stored.keywords = 'handover,site plan,dock'

  scope = effectScope()
  const again = await openReady()
  // The draft went from "handover,site plan" to "handover". Laid on the list with "dock", that
  // removes "site plan" and keeps "dock". The unfinished "Kest" returns as typed text and not as a
  // tag.
  expect([again.keywords.value, again.typed.value, again.context.value]).toEqual([
    'handover,dock',
    'Kest',
    'Half typed',
  ])
  expect(again.resumedFrom.value).not.toBeNull()
  await again.save()
  expect(stored.keywords).toBe('handover,dock,Kest')
  scope.stop()
  stored.context = 'Changed since'

  scope = effectScope()
  const last = await openReady()
  expect([last.context.value, last.resumedFrom.value]).toEqual(['Changed since', null])
})

it('keeps what was typed while a save was on its way, also when the page is left before it arrives', async () => {
  // In order: the load, the reading before the save, the save itself, and the load of the second
  // visit.
  fakeService(STORED, STORED, late, ok({ keywords: 'handover', context: 'Harbours' }))
  const editor = await openReady()
  editor.context.value = 'Harbours'
  const saving = editor.save()
  const answerSave = await vi.waitUntil(() => answerLate)
  editor.context.value = 'Harbours and docks'
  scope.stop()
  answerSave(ok())
  await saving

  scope = effectScope()
  const again = await openReady()
  // The finished save has to move the draft's starting point to "Harbours". Had it stayed at
  // "Warehouses", the person's own saved text would come back as somebody else's newer context.
  expect([again.context.value, again.newerContext.value]).toEqual(['Harbours and docks', null])
})

it('keeps what two administrators change at the same time', async () => {
  const stored = storeKnowledge('handover,site plan,dock = Rampe', 'Warehouses')
  const [ada, bo] = [await openReady(), await openReady()]
  ada.removeTag(0)
  ada.addEntries([{ hotWord: 'Kestrel' }, { hotWord: 'dock', targetWord: 'Tor' }])
  bo.addEntries([{ hotWord: 'crane', targetWord: 'Kran' }])
  bo.context.value = 'Harbours'
  await ada.save()
  await bo.save()
  // Bo's editor never showed Ada's changes. His save reads her list first and adds just his own
  // difference, "crane", so her removal and her new translation of "dock" stand.
  expect(stored).toEqual({
    keywords: 'site plan,dock = Tor,Kestrel,crane = Kran',
    context: 'Harbours',
  })
  expect([bo.tags.value.length, bo.isChanged.value]).toEqual([4, false])
})

it.each([
  ['own', 'Harbours'],
  ['newer', 'Airports'],
] as const)('asks which context stands when both have written one (%s)', async (choice, context) => {
  const stored = storeKnowledge('', 'Warehouses')
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  const editor = await openReady()
  editor.context.value = 'Harbours'
  stored.context = 'Airports'
  await editor.save()
  // The first save posts nothing: both texts differ from "Warehouses" and from each other, so the
  // editor keeps its own and offers the other.
  expect([stored.context, editor.context.value, editor.newerContext.value]).toEqual([
    'Airports',
    'Harbours',
    'Airports',
  ])
  expect(warning).toHaveBeenCalledOnce()
  editor.decideContext(choice)
  // Either choice takes "Airports" as seen, so this save finds no dispute and goes through.
  await editor.save()
  expect(stored.context).toBe(context)
})

it('sends no list that has grown too long with what others added', async () => {
  const stored = storeKnowledge('', '')
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  const editor = await openReady()
  editor.addEntries([{ hotWord: long(1600) }])
  stored.keywords = 'y'.repeat(1600)
  await editor.save()
  // 1600 + 1 + 1600 makes 3201 characters, though each list would fit alone.
  expect(warning).toHaveBeenCalledWith(expect.stringMatching(/3000/))
  expect(stored.keywords).toHaveLength(1600)
  // After the refusal the editor shows the merged list, the other person's keyword first, so index
  // 0 removes theirs.
  editor.removeTag(0)
  await editor.save()
  expect(stored.keywords).toBe(long(1600))
})

it("drops the former organisation's answer", async () => {
  fakeService(late, STORED)
  const editor = openEditor()
  const answerFormer = await vi.waitUntil(() => answerLate)
  enterpriseId.value = 8
  await vi.waitUntil(() => editor.mayEdit.value)
  answerFormer(ok({ keywords: 'secret' }))
  // Lets the late answer be handled first. Without this pause the check would pass even if that
  // answer were about to overwrite the tags.
  await new Promise((resolve) => setTimeout(resolve))
  expect(editor.tags.value).toEqual(['handover'])
})
