/*
 * Exercises the summary of a record: the stored answers for each language, the text that is
 * streamed over a socket, and the pane that shows them. The service is stubbed and the socket is a
 * `FakeSocket`, so the tests play the server by opening it, speaking through it and closing it.
 * Tests of state read the refs of `summary` and the collected notices, while tests of wording
 * mount the pane with `show`. The last test drives `useAiSummaryTask` on its own, without a
 * record.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, effectScope, h, nextTick } from 'vue'
import type { TaskAnalysis, TransTask } from '@shared/service/records'
import * as account from '@/core/account'
import { fakeService } from '@/core/http/testing/fakeService'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { TransTaskStatus } from '@/realtime/speakers'
import { transTaskApi } from '../api/transTaskApi'
import { presentationRecordApi } from '../detail/detailApi'
import { storedTask } from '../detail/testing/records'
import { collectNotices, openView, pending } from '../detail/testing/view'
import { provideRecordView } from '../detail/useRecordView'
import { normaliseOwnedTaskDetail, normaliseSharedRecordDetail } from '../stores/recordDetail'
import SummaryPane from './SummaryPane.vue'
import { startingSummaryLanguage } from './summaryLanguages'
import { useAiSummaryTask } from './useAiSummaryTask'

const CHOICE = 'rovuze_ai_summary_locale'
const notices = collectNotices()
/**
 * Looks the spy up at each use, since it is set only before each test and not yet when this line
 * runs.
 */
const stored = () => vi.mocked(transTaskApi.getAnalysisByTaskId)
const open = (fields: Partial<TransTask> = {}) =>
  openView(normaliseOwnedTaskDetail(storedTask({ diarizationEnabled: false, ...fields })))
/**
 * Each message carries the whole text so far and not just the new part: after `The` comes `The
 * crew`.
 */
const streams = (text: string) => FakeSocket.last.says({ action: 'ai_result', data: { text } })

function show(view: ReturnType<typeof open>): HTMLElement {
  const host = document.createElement('div')
  const app = createApp({
    setup() {
      // Has to be called within `setup`, as Vue can provide values only for a component that is
      // being set up.
      provideRecordView(view)
      return () => h(SummaryPane, { isDeleted: false })
    },
  })
  app.mount(host)
  onTestFinished(() => app.unmount())
  return host
}

/**
 * Takes a start that is already under way, because the socket must open before that promise can
 * settle. Awaiting the start first would wait for good.
 */
async function connected(starting: Promise<unknown>): Promise<void> {
  FakeSocket.last.opens()
  await starting
}

beforeEach(() => {
  fakeService()
  // The list belongs to the class and would otherwise still hold the sockets of the test before.
  FakeSocket.all = []
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.spyOn(account, 'useAuthStore').mockReturnValue({ isAuthenticated: true, token: '' } as never)
  vi.spyOn(transTaskApi, 'getAnalysisByTaskId').mockResolvedValue(null)
  vi.spyOn(presentationRecordApi, 'getHostRecordSharing').mockResolvedValue(null)
})

// `constructor` is inherited by plain objects, so a careless lookup by key would find something
// there. It has to end at English like any other unknown choice.
it.each([
  ['zh_hant', 'zh-TW'],
  ['ko-KR', 'ko'],
  ['constructor', 'en'],
])('reads the stored choice %s as %s', (choice, language) => {
  localStorage.setItem(CHOICE, choice)
  expect(startingSummaryLanguage()).toBe(language)
})

it('offers a summary as soon as the answer to a correction says that the meeting is over', async () => {
  const view = open({ status: TransTaskStatus.RUNNING })
  const host = show(view)
  await vi.waitFor(() => expect(host.textContent).toContain('once the meeting has ended'))
  view.content.takeAnswer(storedTask())
  // Vue renders changes in a later step, so the old text would still be in the page without this
  // wait.
  await nextTick()
  expect(host.textContent).not.toContain('once the meeting has ended')
})

describe('stored summaries', () => {
  it('shows only the answer for the language that was chosen last', async () => {
    // The opening request, for English, is held back until the German answer is in place.
    const late = pending<TaskAnalysis>()
    stored().mockReturnValueOnce(late.promise).mockResolvedValue({ aiResult: 'Deutsch' })
    const { summary } = open()
    await summary.chooseLanguage('de')
    late.resolve({ aiResult: 'English' })
    await late.promise
    expect([summary.text.value, summary.isLoading.value, localStorage[CHOICE]]).toEqual([
      'Deutsch',
      false,
      'de',
    ])
  })

  it('asks for a presentation’s summary until it is written, through failures, and not after closing', async () => {
    vi.useFakeTimers()
    const writing = { aiStatus: 1 }
    // The answers given once are used up first: being written, then a failure. Later questions get
    // the lasting answer, which is again that the text is being written.
    stored()
      .mockResolvedValue(writing)
      .mockResolvedValueOnce(writing)
      .mockRejectedValueOnce(new Error('offline'))
    const { summary, close } = open({ scenarioCode: 'speech_share' })
    await vi.advanceTimersByTimeAsync(4000)
    expect([stored().mock.calls.length, summary.isBusy.value]).toEqual([3, true])
    // Meant for the fourth question. The 9 seconds that follow bring no fifth, so a finished text
    // ends the asking.
    stored().mockResolvedValueOnce({ aiStatus: 2, aiResult: 'Done' })
    await vi.advanceTimersByTimeAsync(9000)
    expect([stored().mock.calls.length, summary.text.value]).toEqual([4, 'Done'])
    // Makes the fifth question, whose answer is once more that the text is being written. Another
    // would be due, and closing has to prevent it.
    await summary.chooseLanguage('de')
    close()
    await vi.advanceTimersByTimeAsync(9000)
    expect(stored()).toHaveBeenCalledTimes(5)
  })

  it('opens a shared record in its own language, without making that the user’s choice', async () => {
    vi.spyOn(presentationRecordApi, 'getSharedRecordAnalysisLanguages').mockResolvedValue(
      ['en', 'ja', 'de'].map((lang) => ({ lang, supported: true, hasAiResult: lang !== 'de' })),
    )
    vi.spyOn(presentationRecordApi, 'getSharedRecordAnalysis').mockImplementation(async (grantId, lang) => ({
      aiResult: `${grantId} ${lang}`,
    }))
    const { summary } = openView(
      normaliseSharedRecordDetail({ grantId: 3, sourceTaskId: 7, targetLang: 'ja' }),
    )
    await vi.waitFor(() => expect(summary.text.value).toBe('3 ja'))
    // German is supported but has no result yet, so it is not offered. Storage stays empty because
    // the language came from the record.
    expect([summary.offered.value, localStorage.getItem(CHOICE)]).toEqual([['en', 'ja'], null])
  })
})

describe('a streamed summary', () => {
  it('stays under its own language', async () => {
    const { summary } = open()
    await connected(summary.startRecordSummary())
    expect(FakeSocket.last.texts).toMatchObject([{ action: 'start', data: { taskId: 7, lang: 'en' } }])
    streams('The')
    stored().mockResolvedValueOnce({ aiResult: 'Deutsch' })
    await summary.chooseLanguage('de')
    // Arrives while German is shown: the text must grow under English without being seen, and be
    // there on the way back.
    streams('The crew')
    expect(summary.text.value).toBe('Deutsch')
    await summary.chooseLanguage('en')
    expect(summary.text.value).toBe('The crew')
  })

  it.each([
    ['before any text', ''],
    ['in the middle of it', 'The'],
  ])('is unfinished when the line is lost %s, and can be started again', async (_, text) => {
    const { summary } = open()
    await connected(summary.startRecordSummary())
    if (text) streams(text)
    FakeSocket.last.closes(1006)
    // A summary counts as cut off only if some of it had come; without any text there is nothing
    // unfinished to show.
    expect([summary.isBusy.value, summary.text.value, summary.isCutOff.value]).toEqual([
      false,
      text,
      text !== '',
    ])
    await connected(summary.startRecordSummary())
    streams('The crew')
    FakeSocket.last.says({ action: 'finish' })
    // The same loss as before, but after `finish`, when it no longer makes the summary unfinished.
    FakeSocket.last.closes(1006)
    expect([summary.isCutOff.value, ...notices]).toEqual([false, 'success: Summary Completed'])
  })

  it('says to everybody that its line was lost, and only under its own language', async () => {
    const view = open()
    const host = show(view)
    await connected(view.summary.startRecordSummary())
    FakeSocket.last.closes(1006)
    await nextTick()
    expect(host.querySelector('[role=status]')?.textContent).toContain('Connection failed')
    // The lost line belongs to the English summary, so under German the pane has to offer a start
    // instead.
    await view.summary.chooseLanguage('de')
    await nextTick()
    expect(host.textContent).toContain('Start Summary')
    expect(host.textContent).not.toContain('Connection failed')
  })

  it('goes on through a long pause, and counts as unfinished once the line is dead', async () => {
    vi.useFakeTimers()
    const { summary } = open()
    await connected(summary.startRecordSummary())
    streams('The crew')
    // Twenty-four rounds of 5 seconds bring a pong each and no new text. A silent summary on a
    // living line must not count as lost.
    for (let seconds = 0; seconds < 120; seconds += 5) {
      await vi.advanceTimersByTimeAsync(5000)
      FakeSocket.last.says({ action: 'pong' })
    }
    expect([summary.isStreaming.value, ...notices]).toEqual([true])
    // Now the pongs are missing too, and within 25 seconds the line has to be given up, with its
    // text kept.
    await vi.advanceTimersByTimeAsync(25_000)
    expect([summary.isCutOff.value, summary.text.value, ...notices]).toEqual([true, 'The crew'])
  })

  it('gives up a handshake that nobody answers, and says so', async () => {
    vi.useFakeTimers()
    const { summary } = open()
    const starting = summary.startRecordSummary()
    await vi.advanceTimersByTimeAsync(15_000)
    // The start resolves although it failed; the failure is told by the notice alone.
    await starting
    expect([summary.isBusy.value, ...notices]).toEqual([
      false,
      'error: Failed to start task, please try again',
    ])
  })

  it('reports a connection that fails, but not one that leaving the record ends', async () => {
    const { summary, close } = open()
    const failing = summary.startRecordSummary()
    // Closes before it ever opened, which is the one failure here that the user has to hear of.
    FakeSocket.last.closes(1011)
    await failing
    const leaving = summary.startRecordSummary()
    // Leaves while the socket is still connecting; the second record further down is left after it
    // has opened. Neither may give a notice.
    close()
    await leaving
    const left = open()
    await connected(left.summary.startRecordSummary())
    left.close()
    expect(notices).toEqual(['error: Failed to start task, please try again'])
    expect(FakeSocket.last.closedWith).toHaveLength(1)
  })

  // The first row fills its number into the text, the next and the last show the message of the
  // service, and the third has neither usable data nor a message and falls back on a general text.
  it.each([
    [
      { reasonCode: 'AI_SUMMARY_INPUT_TOO_SHORT', data: { params: { minChars: 50 } } },
      'Content under 50 characters cannot be summarized',
    ],
    [{ reasonCode: 'task_deleted', msg: 'Gone' }, 'Gone'],
    [{ reasonCode: 'task_deleted', data: 5 }, 'An error occurred'],
    [{ msg: 'Overloaded' }, 'Overloaded'],
  ])('tells the error %j', async (error, text) => {
    const { summary } = open()
    await connected(summary.startRecordSummary())
    FakeSocket.last.says({ action: 'error', ...error })
    expect([summary.isBusy.value, ...notices]).toEqual([false, `error: ${text}`])
  })
})

it('runs one task at a time on one socket, and settles whoever waits for it', async () => {
  // Gives the composable a scope outside any component, so that what it ties to a scope has one to
  // belong to.
  const task = effectScope().run(useAiSummaryTask)!
  const stopped = vi.fn()
  task.setOnTaskStopped(stopped)
  await connected(task.startTransTask('en'))
  await expect(task.startTransTask()).rejects.toThrow('Task is running')
  await task.stopTransTask()
  FakeSocket.last.says({ action: 'stop_response', data: { status: 'idle' } })
  // Comes after the service has confirmed the stop, so there is nothing left to end and the
  // callback must not run again.
  await task.stopTransTask()
  expect(stopped).toHaveBeenCalledOnce()

  const waiting = task.startTransTaskAndWait()
  // The second start goes over the socket that is still open, which is why all three actions are
  // found on the last one.
  await vi.waitFor(() => expect(FakeSocket.last.actions).toEqual(['start', 'stop', 'start']))
  // The task is waited for when the line goes, and the waiting promise has to reject and not hang.
  FakeSocket.last.closes(1011)
  await expect(waiting).rejects.toThrow('Connection failed, please try again')
  expect(FakeSocket.all).toHaveLength(1)
})
