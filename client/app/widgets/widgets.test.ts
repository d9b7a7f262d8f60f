/*
 * Plays a phone against the client's syncing of widgets and the Live Activity, and checks what
 * reaches its shell. Each test opens a phone, starts the sync it is about, changes the task, the
 * account or the language, and lets time pass with `run`. What the shell received is then read
 * from its call log, its latest snapshot or its current activity. A change needs a `run` after it
 * before the outcome is compared, and many of the times passed sit exactly on a limit, so they
 * can't be rounded.
 */
import { describe, expect, it, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { WIDGET_LANGUAGE_SYNCED_EVENT } from './plugin'
import { openIphone } from './testing/iphone'

// All three syncs are started and a whole second passes, so that a send that is merely delayed
// would show up too.
it('sends nothing to a shell that reports no widgets', async () => {
  const phone = await openIphone([])
  phone.startWidgetLanguageSync()
  phone.startWidgetSnapshotSync()
  phone.startTranslationActivitySync()
  await phone.run(1000)
  expect(phone.shell.calls).toEqual([])
})

// The call for zh-TW is held open while zh-CN and en-US are chosen. When it ends with 'busy', just
// the newest choice is sent, so zh-CN never reaches the shell. The failed call must raise no
// event, which leaves one for en-US. Starting the sync twice must not double the calls.
it('sends the first and the last of languages chosen in a row, also when the first fails', async () => {
  const { shell, run, startWidgetLanguageSync } = await openIphone()
  const { setLocale } = await import('@/locales')
  const synced = vi.fn()
  window.addEventListener(WIDGET_LANGUAGE_SYNCED_EVENT, synced)
  const answer = shell.hold('syncWidgetLanguage')
  shell.refuse('syncWidgetLanguage', new Error('busy'))
  setLocale('zh-TW')
  startWidgetLanguageSync()
  startWidgetLanguageSync()
  for (const locale of ['zh-CN', 'en-US'] as const) {
    setLocale(locale)
    await run()
  }
  answer()
  await run()
  expect(shell.callsOf('syncWidgetLanguage')).toEqual([{ language: 'zh-TW' }, { language: 'en-US' }])
  expect(synced).toHaveBeenCalledOnce()
})

describe('the snapshot', () => {
  async function openWidgets() {
    const phone = await openIphone()
    phone.startWidgetSnapshotSync()
    await phone.run()
    return phone
  }

  it('holds the figures that make sense, the languages and three records', async () => {
    const { shell, task, getRecent, run } = await openWidgets()
    expect(shell.widgetSnapshot).toMatchObject({ translationMode: 'pair', translationDirection: 'twoWay' })
    const named = (id: number, name: string, endTime: number) => ({ id, name, endTime, useCustomName: true })
    // 299 letters and the emoji make 300 characters, though 301 UTF-16 units. The expected title
    // keeps the emoji whole and loses the `b`, so the cut counts characters and doesn't split a
    // surrogate pair.
    const long = 'a'.repeat(299)
    getRecent.mockResolvedValue([
      named(3, `${long}😀b`, 5),
      named(1, 'B', 0),
      named(2, 'C', 9),
      named(4, 'D', 9),
    ])
    // Speech sharing overrides the pair mode seen above: the direction turns from `twoWay` to
    // `oneWay`.
    task.speechShareModeEnabled = true
    await run(500)
    // `toStrictEqual` also fails on a key that is present but undefined, so record 1, with an end
    // time of 0, must have no `endedAt` at all. The records keep the order they came in, and the
    // fourth is left out.
    expect(shell.widgetSnapshot).toStrictEqual({
      usedSeconds: 60,
      translationMode: 'speech_share',
      sourceLanguage: 'zh',
      targetLanguage: 'en',
      translationDirection: 'oneWay',
      records: [
        { id: '3', title: `${long}😀`, endedAt: 5 },
        { id: '1', title: 'B' },
        { id: '2', title: 'C', endedAt: 9 },
      ],
    })
  })

  it('is cleared with every change of account, and a late answer for the one before is dropped', async () => {
    const { shell, auth, run, getRecent, getUserCreditStatistics, enterOrganisation } = await openWidgets()
    // The private list arrives at 61,000 ms. The account changes at 60,500 and another 500 pass,
    // so the answer comes in just after the change. The next load fails, so no newer snapshot can
    // cover up a wrong one.
    const late = sleep(61_000).then(() => [{ id: 1, name: 'Private', useCustomName: true }])
    getRecent.mockReturnValueOnce(late).mockRejectedValueOnce(new Error('offline'))
    await run(60_500)
    enterOrganisation()
    await run(500)
    expect(shell.widgetSnapshot).toBeNull()
    // The whole log is searched, because a snapshot that was sent and then cleared would no longer
    // show in `widgetSnapshot`.
    expect(JSON.stringify(shell.calls)).not.toContain('Private')
    expect(getUserCreditStatistics.mock.lastCall).toMatchObject([
      { accountContextSnapshot: 30, auxiliaryRequest: true },
    ])

    for (const isSignedIn of [false, true, false]) {
      auth.isAuthenticated = isSignedIn
      await run()
      expect(shell.widgetSnapshot !== null).toBe(isSignedIn)
    }
  })

  it('rests in the background, except four times after a task until the next one starts', async () => {
    const { task, run, getRecent } = await openWidgets()
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
    // Times are counted from the first stop. Its loads follow after 1.5, 5, 15 and 45 seconds. The
    // second stop, at 100,000, gives 101,500, and the start at 102,000 cancels the remaining
    // three, the next of which would have come at 105,000.
    const loadedAt: number[] = []
    const start = Date.now()
    getRecent.mockImplementation(async () => (loadedAt.push(Date.now() - start), []))
    const stop = () => ['stopping', 'idle'].map((taskStatus) => Object.assign(task, { taskStatus }))
    stop()
    await run(100_000)
    stop()
    await run(2000)
    task.taskStatus = 'starting'
    await run(100_000)
    visibility.mockRestore()
    expect(loadedAt).toEqual([1500, 5000, 15_000, 45_000, 101_500])
  })
})

describe('the Live Activity', () => {
  async function openActivity() {
    const phone = await openIphone()
    phone.startTranslationActivitySync()
    phone.startTask(41)
    await phone.run()
    // Holds one entry for each answer given so far, in order; a press that is still undecided has
    // none.
    const answers = () =>
      phone.shell.callsOf('completeTranslationActivityControl').map((call) => Object(call).accepted)
    // Builds a valid pause for the activity on show, and `changes` come last so that they can
    // spoil any part of it. It needs an activity to be present, since it reads the ids from there.
    async function press(changes: object = {}): Promise<void> {
      const { sessionID, taskID } = phone.shell.activity!
      const request = { requestID: crypto.randomUUID(), action: 'pause', expiresAt: Date.now() + 10_000 }
      phone.shell.emit('translationActivityControl', { ...request, sessionID, taskID, ...changes })
      await phone.run()
    }
    return { ...phone, answers, press }
  }

  it('is cleared first, follows the task and ends with it', async () => {
    const { shell, task, run } = await openActivity()
    expect(shell.callsOf('syncTranslationActivity')[0]).toEqual({ activity: null, clear: true })
    expect(shell.activity).toMatchObject({ taskID: '41', elapsedSeconds: 12, controlsAvailable: true })
    const phases = []
    // While the task is stopping the phase still reads `translating`; once it is idle the activity
    // is gone, hence the `undefined`.
    for (const status of ['pausing', 'paused', 'resuming', 'running', 'stopping', 'idle'] as const) {
      task.taskStatus = status
      await run()
      phases.push(shell.activity?.phase)
    }
    expect(phases).toEqual(['pausing', 'paused', 'resuming', 'translating', 'translating', undefined])
  })

  it('says that the task resumes for as long as a lost connection is renewed', async () => {
    const { shell, task, run, press, answers } = await openActivity()
    const phases = []
    // A paused task that is reconnecting by itself counts as resuming, and a press to resume it is
    // refused. Three of the four steps press, so three refusals are expected.
    for (const [taskStatus, isAutoReconnecting] of [
      ['paused', true],
      ['resuming', true],
      ['paused', true],
      ['paused', false],
    ] as const) {
      Object.assign(task, { taskStatus, isAutoReconnecting })
      await run()
      phases.push(shell.activity?.phase)
      if (isAutoReconnecting) await press({ action: 'resume' })
    }
    expect(phases).toEqual(['resuming', 'resuming', 'resuming', 'paused'])
    expect(answers()).toEqual([false, false, false])
  })

  it('never shows or steers a task that ran when the workspace changed', async () => {
    const { shell, task, run, press, answers, enterOrganisation, startTask } = await openActivity()
    const { sessionID } = shell.activity!
    // This press is still undecided when the workspace changes, and the change must settle it with
    // a no.
    await press()
    enterOrganisation()
    task.taskStatus = 'paused'
    await run()
    expect([shell.activity, answers()]).toEqual([null, [false]])

    startTask(42)
    await run()
    // The old session id is joined with the id of the new task, so the session alone must be
    // enough to refuse it.
    await press({ sessionID })
    expect([shell.activity?.taskID, task.taskStatus]).toEqual(['42', 'running'])
  })

  it('accepts a press once the task has followed it, one at a time and each only once', async () => {
    const { task, run, press, answers } = await openActivity()
    task.pauseTransTask.mockImplementationOnce(async () => {
      await sleep(100)
      // The assignment yields 'pausing', which is truthy, so the pause reports success while the
      // task is still on its way.
      return Boolean((task.taskStatus = 'pausing'))
    })
    await press({ requestID: 'first' })
    await press()
    await run(100)
    // The lone `false` belongs to the second press, refused while the first is open. The first has
    // no answer yet although its call has returned, because the status has not reached `paused`.
    expect(answers()).toEqual([false])
    task.taskStatus = 'paused'
    await run()
    await press({ action: 'resume' })
    task.taskStatus = 'running'
    await run()
    // An id that was already used is refused, even though the task is running again and could be
    // paused.
    await press({ requestID: 'first' })
    expect(answers()).toEqual([false, true, true, false])
    expect(task.pauseTransTask).toHaveBeenCalledExactlyOnceWith({ reason: 'live_activity' })
    expect(task.resumeTransTask).toHaveBeenCalledExactlyOnceWith('preserve')
  })

  it('refuses presses that are stale, foreign or out of place', async () => {
    const { task, press, answers } = await openActivity()
    // A press may expire at most 10 seconds ahead, so 10,001 ms is too far and the present moment
    // is too late. `NaN` makes every comparison false and must still be refused. `resume` has no
    // place while the task runs.
    const faults = [
      { expiresAt: Date.now() },
      { expiresAt: Date.now() + 10_001 },
      { expiresAt: Number.NaN },
      { sessionID: 'other' },
      { taskID: '40' },
      { action: 'resume' },
      { action: 'read' },
    ]
    for (const fault of faults) await press(fault)
    expect([answers(), task.taskStatus]).toEqual([faults.map(() => false), 'running'])
  })

  it('answers no when the pause fails, falls back or takes more than twelve seconds', async () => {
    const { task, run, press, answers } = await openActivity()
    // Three ways to fail, one after the other: the call rejects, the task returns to `running`,
    // and nothing happens until the limit. The last press has no answer after 11,999 ms and gets
    // its no one millisecond later.
    task.pauseTransTask.mockRejectedValueOnce(new Error('no connection'))
    await press()
    await press()
    task.taskStatus = 'running'
    await run()
    await press()
    await run(11_999)
    expect(answers()).toEqual([false, false])
    await run(1)
    expect(answers()).toEqual([false, false, false])
  })
})
