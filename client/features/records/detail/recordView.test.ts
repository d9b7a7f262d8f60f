/*
 * Opens the state of a record's view without its components, feeds it stored tasks, and checks
 * what a reader would get: copied text, selected languages, speaker names, editing and sharing.
 * `collectNotices` registers the hooks that renew the stores and the toast spies before each test
 * and undo mocks and fake timers after it. Service answers come from spies, which a test has to
 * set before the step that asks for them. Events on the window or document, and entries put in the
 * task store, stand for what happens outside the view.
 */
import * as v from 'valibot'
import { describe, expect, it, vi } from 'vitest'
import { type TransTask, transTask } from '@shared/service/records'
import { UnexpectedAnswerError } from '@/core/http/errors'
import { fakeService } from '@/core/http/testing/fakeService'
import { TransTaskStatus } from '@/realtime/speakers'
import { transTaskApi } from '../api/transTaskApi'
import { useTransTaskStore } from '../stores/transTaskStore'
import { presentationRecordApi, transTaskSpeakerProfileApi } from './detailApi'
import { resolveCascadeMenuLayout } from './menu/menuLayout'
import { offlineDetail, paragraph, storedTask } from './testing/records'
import { collectNotices, openView, pending } from './testing/view'

/**
 * Called at the top level because it registers hooks for the whole file. The array is emptied in
 * place before each test, so this one reference stays good.
 */
const notices = collectNotices()
const open = (fields: Partial<TransTask>) => openView(offlineDetail(storedTask(fields)))

/**
 * Gives undefined if nothing was written. Spying again within a test keeps the earlier calls, so
 * the last call is the one that counts.
 */
async function copied(view: ReturnType<typeof open>): Promise<string | undefined> {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await view.copyOriginal()
  return write.mock.lastCall?.[0]
}

/**
 * Shares its order, times and source text with `paragraph(order)`, which is how it finds its
 * original; its text names both parts, as in `fr 1`.
 */
const translated = (order: number, targetLang: string, fields = {}) =>
  paragraph(order, { targetLang, targetText: `${targetLang} ${order}`, ...fields })

describe('what is shown and copied', () => {
  it('puts the speaker in front of the first line, and leaves out what is filtered', async () => {
    const view = open({
      paragraphList: [paragraph(0), paragraph(1, { targetLang: 'ja', targetText: 'やあ', speakerId: '' })],
    })
    // The second paragraph has an empty speaker id, so no name precedes it although labels are on.
    expect(await copied(view)).toBe('Speaker 1 :Source 0\nZiel 0\n\nSource 1\nやあ\n\n')
    view.filters.toggleLanguage('ja')
    view.filters.toggleOriginal()
    // With Japanese and the original hidden, the second paragraph has nothing left and goes
    // altogether, while the name of the first moves to its translation.
    expect(await copied(view)).toBe('Speaker 1 :Ziel 0\n\n')
    view.speakers.showLabels.value = false
    expect(await copied(view)).toBe('Ziel 0\n\n')
  })

  it('groups translations under their original, by time, without the language that was spoken', async () => {
    const view = open({
      diarizationEnabled: false,
      targetLangList: ['en', 'ja', 'fr'],
      paragraphList: [0, 1, 2].map((order) => paragraph(order, { targetLang: '', sourceLang: 'en-GB' })),
      multiTargetParagraphList: [
        translated(1, 'fr'),
        ...['fr', 'en', 'ja'].map((code) => translated(0, code)),
      ],
    })
    // English is left out because `en-GB` and `en` share a base language. Japanese precedes French
    // as in `targetLangList`, not as stored; paragraph 0 comes first by its start time, and
    // paragraph 2, having no translation, forms no group.
    expect(await copied(view)).toBe('Source 0\nja 0\nfr 0\n\nSource 1\nfr 1\n\n')
  })

  it('refuses to hide the last language, and to copy nothing', async () => {
    const { filters } = open({ targetLangList: ['ja'] })
    filters.toggleLanguage('de')
    filters.toggleOriginal()
    // German and the original are already hidden, so this would leave nothing to show and is
    // refused.
    filters.toggleLanguage('ja')
    expect(filters.selectedLanguages.value).toEqual(['ja'])
    filters.toggleLanguage('de')
    // German returns to its place among the known languages rather than to the end, where the
    // order of clicks would put it.
    expect(filters.selectedLanguages.value).toEqual(['de', 'ja'])

    // Without paragraphs there are no languages, which makes the original the last thing shown:
    // hiding it is the second refusal.
    const empty = open({ paragraphList: [] })
    empty.filters.toggleOriginal()
    expect(await copied(empty)).toBeUndefined()
    const refusal = 'warning: Select at least one target language.'
    expect(notices).toEqual([refusal, refusal, 'warning: Nothing to copy'])
  })

  // Goes through the schema first, which must accept the list instead of throwing. The numeric
  // speaker id still gives a name, while the entries that are no objects leave no line.
  it('makes do with malformed paragraphs', async () => {
    const paragraphList = [null, { speakerId: 4, sourceText: 'Hello', targetText: 5, targetLang: null }, 'x']
    const view = open(v.parse(transTask, { id: 7, diarizationEnabled: true, paragraphList }))
    expect(await copied(view)).toBe('Speaker 4 :Hello\n\n')
  })

  // Speaker `a` is the fourth to speak and so becomes Speaker 4, but takes the third colour, since
  // the default speaker `0` counts for names and not for colours.
  it('lists speakers by number, and names and colours them by when they first speak', () => {
    const paragraphList = ['10', '2', '0', 'a'].map((speakerId, order) => paragraph(order, { speakerId }))
    expect(open({ paragraphList }).speakers.list.value).toEqual([
      { id: '0', name: 'Default Speaker', color: '#000000' },
      { id: '2', name: 'Speaker 2', color: '#ff4757' },
      { id: '10', name: 'Speaker 10', color: '#000000' },
      { id: 'a', name: 'Speaker 4', color: '#5dade2' },
    ])
  })
})

// Each row changes one thing in a record that can otherwise be edited. The blank language in the
// last one is trimmed to nothing, so an edit couldn't name that translation.
it.each<[string, Partial<TransTask>, boolean]>([
  ['an ordinary record', {}, true],
  ['an archived one', { storageSource: 'oss' }, false],
  ['a locked one', { detailEditable: false }, false],
  ['an empty one', { paragraphList: [] }, false],
  ['a paragraph without an order', { paragraphList: [paragraph(0, { paragraphOrder: undefined })] }, false],
  ['a translation without a language', { multiTargetParagraphList: [translated(0, ' ')] }, false],
])('decides whether %s can be edited', (_name, fields, isEditable) => {
  expect(open(fields).content.isEditable.value).toBe(isEditable)
})

// The two ways to learn of the end: the task list shows the record as completed, or the reader
// comes back to the page. The listed task has no paragraphs, so the text can only come from the
// request.
it.each([
  ['on this device', () => useTransTaskStore().upsertTasks([storedTask({ paragraphList: [] })])],
  ['on another', () => document.dispatchEvent(new Event('visibilitychange'))],
])('gets the rest of a meeting that ends %s, and keeps what the reader has set', async (_where, end) => {
  fakeService()
  const names = vi.spyOn(transTaskSpeakerProfileApi, 'getByTaskId').mockResolvedValue([])
  const { content, filters, speakers } = open({
    status: TransTaskStatus.RUNNING,
    detailEditable: false,
    targetLangList: ['de', 'fr'],
    paragraphList: [paragraph(0)],
  })
  // Hides French before the end, to show later that the new answer selects the added Japanese
  // without bringing French back.
  filters.toggleLanguage('fr')
  expect(content.isEditable.value).toBe(false)

  const paragraphList = [paragraph(0), paragraph(1, { targetLang: 'ja', targetText: 'やあ' })]
  // Replaces the empty answer before the meeting ends, so the alias can appear only if the
  // profiles are asked for again.
  names.mockResolvedValue([{ transTaskId: 7, speakerId: '1', alias: 'Ada', color: '#112233' }])
  const load = vi
    .spyOn(transTaskApi, 'getTransTaskById')
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue(storedTask({ targetLangList: ['de', 'fr', 'ja'], paragraphList }))
  end()
  // The first request, which fails, has to be out before `online` is sent, as that event is what
  // prompts the second.
  await vi.waitFor(() => expect(load).toHaveBeenCalledOnce())
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(speakers.currentProfile('1').alias).toBe('Ada'))
  expect(filters.visibleParagraphs.value).toHaveLength(2)
  expect(filters.selectedLanguages.value).toEqual(['de', 'ja'])
  expect([content.isCompleted.value, content.isEditable.value]).toEqual([true, true])
})

// Two paragraphs with the same order can't be told apart, and an unexpected answer would be the
// same next time. The answers are functions, so the rejected promise exists only once somebody
// waits for it.
it.each([
  [
    'cannot be laid out',
    () => storedTask({ paragraphList: [paragraph(0), paragraph(0)], scenarioCode: 'speech_share' }),
  ],
  ['cannot be read', () => Promise.reject(new UnexpectedAnswerError('Request failed', 'id'))],
])('asks only once for the rest of a meeting that %s', async (_what, answer) => {
  // Set before the view opens, so that any timer for another attempt runs on the fake clock and
  // the twenty seconds below pass at once.
  vi.useFakeTimers()
  fakeService()
  vi.spyOn(console, 'warn').mockReturnValue()
  const load = vi.spyOn(transTaskApi, 'getTransTaskById').mockImplementation(async () => answer())
  const { content } = open({ status: TransTaskStatus.RUNNING, paragraphList: [paragraph(0)] })
  useTransTaskStore().upsertTasks([storedTask({ paragraphList: [] })])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(load).toHaveBeenCalledOnce()
  // The paragraph from before the end stays on show although the answer was of no use.
  expect(content.transcript.value.paragraphs).toHaveLength(1)
})

// The first menu has 500 px free on both sides and opens to the right; the second has 300 there
// and 700 on the left; the third has 415 on either side, too little for both.
it.each([
  [{ left: 500, right: 700 }, 1200, 'right'],
  [{ left: 700, right: 900 }, 1200, 'left'],
  [{ left: 415, right: 615 }, 1030, 'single'],
])('opens submenus of a menu at %j in %i px to the %s', (menu, width, layout) => {
  expect(resolveCascadeMenuLayout(menu, width)).toBe(layout)
})

it('moves the sharing switch only on the service’s word, and asks again after a failed load', async () => {
  const load = vi.spyOn(presentationRecordApi, 'getHostRecordSharing')
  load.mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ enabled: true, canToggle: true })
  const answer = pending<never>()
  const update = vi.spyOn(presentationRecordApi, 'updateHostRecordSharing').mockReturnValue(answer.promise)
  const { sharing } = open({ scenarioCode: 'speech_share' })
  // The load that starts with the view has to fail first. The toggle after it does nothing, as
  // there is no state yet to say that it may.
  await vi.waitFor(() => expect(sharing.isBusy.value).toBe(false))
  await sharing.toggleRecordSharing()
  await sharing.loadRecordSharing()
  await sharing.loadRecordSharing()
  // One failed and one answered: the third call finds a state and doesn't ask.
  expect(load).toHaveBeenCalledTimes(2)

  // Both start before the answer, so the second finds the switch busy. That leaves a single
  // update, with `false` as the opposite of the loaded state, and its failure leaves the switch
  // on.
  const toggles = [sharing.toggleRecordSharing(), sharing.toggleRecordSharing()]
  answer.reject(new Error('offline'))
  await Promise.all(toggles)
  expect(update.mock.calls).toEqual([[7, false]])
  expect(sharing.state.value?.enabled).toBe(true)
  expect(notices).toEqual(['error: Failed to update sharing settings'])
})
