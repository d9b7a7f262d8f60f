/*
 * Checks how a task comes back: a stored transcript is turned into records and joined with live
 * ones, and a presentation that was left open is taken up again. The first part calls plain
 * functions. The second drives a whole task on fake timers, so a check is started, time is moved
 * on with `fixture.run`, and only then is its promise awaited. Fake browser locks stand in for a
 * second window.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { holdMark } from '@/core/windowMarks'
import { createTaskFixture, type TaskFixture } from '../testing/taskFixture'
import { mergeHistory, restoreRecords } from './storedParagraphs'

/**
 * The times follow from the order: 449 gives 449000 to 449500, which shows up again in the
 * expected key. The reference `x` is there to be ignored, as it is no number and has no segment.
 */
const paragraph = (order: number, fields: object = {}) => ({
  transTaskId: 9,
  paragraphOrder: order,
  startTime: order * 1000,
  endTime: order * 1000 + 500,
  sourceText: `Said ${order}`,
  targetText: `Gesagt ${order}`,
  sourceLang: 'en',
  targetLang: 'de',
  sentenceRefs: [{ sentenceId: order, segmentIndex: 0 }, { sentenceId: 'x' }],
  ...fields,
})
const options = { taskId: 9, fixedPair: null, candidates: ['auto-de', 'en-fr'] }

describe('a stored transcript', () => {
  // Of the orders 0 to 449 every third has no text. That is 150, so 300 remain. Cutting to the
  // last 300 before dropping the empty ones would leave 200.
  it('comes back with its last 300 paragraphs, all their languages, and what counts as text', () => {
    const stored = {
      paragraphList: [...Array(450).keys()].map((order) =>
        paragraph(order, order % 3 === 0 ? { sourceText: '', targetText: '' } : {}),
      ),
      multiTargetParagraphList: [
        paragraph(449, { targetLang: 'FR', targetText: 'Dit' }),
        paragraph(3, {
          paragraphOrder: null,
          targetLang: 'ja',
          sentenceRefs: [{ sentenceId: 449, segmentIndex: 0 }],
        }),
      ],
    }
    const records = restoreRecords(stored, options)
    expect(records).toHaveLength(300)
    // The key ends in 299, the last index of 300 records. `FR` is filed under `fr`, and the `ja`
    // paragraph, which has no order, finds its record through its reference to sentence 449.
    expect(records.at(-1)).toMatchObject({
      key: 'resume-history-9-449000-449500-299',
      sentenceId: 449,
      transType: 'auto-de',
      target: { text: 'Gesagt 449', sentenceEnd: true },
      targets: { de: { lang: 'de' }, fr: { text: 'Dit' }, ja: {} },
    })
  })

  it('joins what was said since, once and in order', () => {
    const history = restoreRecords({ paragraphList: [paragraph(1), paragraph(3)] }, options)
    // `live` has the times of the stored paragraph 3, so the two must come out as one, under the
    // live key. `later` starts at 2000, between 1000 and 3000, and so lands in the middle although
    // its key has the higher number.
    const live = { ...history[1]!, key: 'sentence:3:0' }
    const later = { ...live, key: 'sentence:4:0', startTime: 2000, endTime: 2100 }
    expect(mergeHistory([live, later], history).map((record) => record.key)).toEqual([
      history[0]!.key,
      'sentence:4:0',
      'sentence:3:0',
    ])
  })
})

/** The locks of a browser, for this window and any other. */
function fakeLocks() {
  const held: { name: string; mode: string; lose: (error: DOMException) => void }[] = []
  // Each request is granted at once, whereas a browser would let it queue. A steal empties the
  // whole list, whatever the names, and rejects the former holders with an `AbortError`.
  const request = (name: string, { mode = 'exclusive', steal = false }, work: () => Promise<void>) =>
    new Promise<void>((resolve, lose) => {
      if (steal) for (const lock of held.splice(0)) lock.lose(new DOMException('', 'AbortError'))
      const lock = { name, mode, lose }
      held.push(lock)
      void work().then(() => {
        // A stolen lock has already left the list, and the `resolve` that follows has no effect on
        // a promise that was rejected.
        if (held.includes(lock)) held.splice(held.indexOf(lock), 1)
        resolve()
      })
    })
  Object.defineProperty(navigator, 'locks', {
    value: { request, query: async () => ({ held }) },
    configurable: true,
  })
  const isPresentation = ({ name }: { name: string }): boolean => name === 'rovuze-presentation-55'
  return {
    isOpen: () => held.some((lock) => isPresentation(lock) && lock.mode === 'exclusive'),
    /** Another window takes the presentation. Returns what closes that window. */
    take: () => holdMark('rovuze-presentation-55', { steal: true }),
  }
}

describe('a presentation that was left open', () => {
  let fixture: TaskFixture
  const found = {
    taskId: 55,
    speechShareMode: true,
    suspendReason: 'user_pause',
    langPairs: 'en-zh, en-ja',
    model: '1.1',
    creditTime: 61,
  }

  beforeEach(async () => {
    // Comes before the fixture, so that the timers it sets are fake ones too.
    vi.useFakeTimers()
    fixture = await createTaskFixture()
    fixture.servePresentations('L1')
    fixture.http['/trans_task/55'] = () => ({ paragraphList: [paragraph(1)] })
    fixture.store.setSpeechShareModeEnabled(true)
  })
  afterEach(async () => {
    await fixture.dispose()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('is asked for 20 times, and then no more', async () => {
    const ask = vi.fn(async () => null)
    fixture.lendSpeechShare({ getLatestResumable: ask })
    const checking = fixture.store.checkSpeechShareResumableOnOpen()
    await fixture.run(11_000)
    expect(await checking).toBe(false)
    // The limit holds across calls: the first check uses up all 20 questions, and this one adds
    // none.
    expect(await fixture.store.checkSpeechShareResumableOnOpen()).toBe(false)
    expect(ask).toHaveBeenCalledTimes(20)
  })

  async function checkAndAnswer(answer: 'continue' | 'cancel' | 'close'): Promise<boolean> {
    const checking = fixture.store.checkSpeechShareResumableOnOpen()
    // Gives the question time to appear. Without one, `?.` would let the answer go nowhere and the
    // test would fail only later.
    await fixture.run(10)
    const question = fixture.ui.resumableTaskConfirmPending
    if (answer === 'continue') question?.resolve()
    else question?.reject(answer)
    await fixture.run(500)
    return checking
  }

  // The check answers true in all three cases, also for `close`, which leaves no task behind.
  // `cancel` takes the task over as paused and asks whether to stop it.
  it.each([
    ['continue', 'running', 55, false],
    ['cancel', 'paused', 55, true],
    ['close', 'idle', null, false],
  ] as const)('does what the user answers: %s', async (answer, status, taskId, asksToStop) => {
    fixture.lendSpeechShare({ getLatestResumable: async () => found })
    expect(await checkAndAnswer(answer)).toBe(true)
    expect(fixture.store.taskStatus).toBe(status)
    expect(fixture.store.currentTaskId).toBe(taskId)
    expect(fixture.ui.showStopTransConfirmModal).toBe(asksToStop)
    if (taskId === null) return
    expect(fixture.store.totalElapsedTime).toBeGreaterThanOrEqual(61)
    expect(fixture.store.sentenceList.map((record) => record.source?.text)).toEqual(['Said 1'])
    if (status !== 'running') return
    // `zh` comes from the first pair of `en-zh, en-ja`, and the resume has to be the first message
    // on its connection.
    expect(fixture.service.last.received[0]).toMatchObject({
      action: 'resume',
      data: { taskId: 55, keywordResumeMode: 'refresh', speechShareMainTargetLang: 'zh' },
    })
  })

  it('is asked for in no window while another has it, and no longer once another has taken it', async () => {
    const { take } = fakeLocks()
    fixture.lendSpeechShare({ getLatestResumable: async () => found })
    const close = take()
    const checking = fixture.store.checkSpeechShareResumableOnOpen()
    const isAsked = async (): Promise<boolean> => {
      await fixture.run(1000)
      return fixture.ui.showResumableTaskConfirmModal
    }
    expect(await isAsked()).toBe(false)
    close()
    expect(await isAsked()).toBe(true)
    take()
    expect(await isAsked()).toBe(false)
    expect([await checking, fixture.store.taskStatus]).toEqual([false, 'idle'])
  })

  it.each(['running', 'paused'])(
    'is left to the window that takes it while it is %s here',
    async (status) => {
      const { store, service } = fixture
      const { isOpen, take } = fakeLocks()
      fixture.lendSpeechShare({ getLatestResumable: async () => found })
      await checkAndAnswer(status === 'running' ? 'continue' : 'cancel')
      expect([store.taskStatus, isOpen()]).toEqual([status, true])
      take()
      await fixture.run(100)
      // Stopping comes after the task was lost to the other window. It must reach the service
      // neither by socket nor by request, or it would end the presentation that is now open there.
      await store.stopTransTask()
      expect([store.taskStatus, fixture.ui.showStopTransConfirmModal]).toEqual(['idle', false])
      expect(fixture.said().at(-1)).toBe('The presentation is now open in another window.')
      const sent = service.sockets.flatMap(({ received }) => received.map(({ action }) => action))
      expect([sent.includes('stop'), fixture.callsTo('/trans_task/stop_task')]).toEqual([false, []])
    },
  )

  it('goes on when its id is a text in one answer and a number in the next', async () => {
    const { store, service } = fixture
    fixture.lendSpeechShare({ getLatestResumable: async () => ({ ...found, taskId: '55' }) })
    // The service answers with the number 55 where the offer had the text `55`. A strict
    // comparison of the two would take the answer for one about another task.
    service.answers.resume = (socket) =>
      service.later(() => socket.says('resume_response', service.running(55)))
    const checking = store.checkSpeechShareResumableOnOpen()
    await fixture.run(10)
    fixture.ui.resumableTaskConfirmPending?.resolve()
    await fixture.run(500)
    expect(await checking).toBe(true)
    expect(store.taskStatus).toBe('running')

    service.answers.pause = (socket) =>
      service.later(() => socket.says('pause_response', { taskId: 55, status: 'paused' }))
    await store.pauseTransTask()
    await fixture.run(100)
    expect(fixture.microphone.state.value).toBe('PAUSED')
  })

  it('is forgotten when it cannot go on', async () => {
    fixture.lendSpeechShare({ getLatestResumable: async () => found })
    // Every connection closes right after it opens, with 1006, the code for a close without a
    // closing handshake. The `catch` below is attached at once, so the rejection is already
    // handled when it comes while time is moved on.
    fixture.service.onConnect = (socket) => fixture.service.later(() => socket.closes(1006))
    const checking = fixture.store.checkSpeechShareResumableOnOpen().catch((error: Error) => error.message)
    await fixture.run(10)
    fixture.ui.resumableTaskConfirmPending?.resolve()
    await fixture.run(500)
    expect(await checking).toBe('Connection failed, please try again')
    expect(fixture.store.taskStatus).toBe('idle')
    // The mode was switched on before the test, so false shows that the failed attempt has
    // switched it off.
    expect(fixture.store.speechShareModeEnabled).toBe(false)
  })
})
