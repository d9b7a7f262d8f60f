/*
 * Drives the recordings store through the states of a task against a simulated shell, and checks
 * which samples arrived, how the recordings stand and what the user was told. The desktop cases
 * share `setUp`, which adds readers for the sound and the handle; the phone cases look at the rows
 * of a plugin instead. Time is moved by hand, and the distances are chosen against the capture
 * code's own limits: a batch every 500 ms, 5 s for an answer or a retry, 30 s for a late append.
 */
import { describe, expect, it, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { usePersistentToast } from '@/kit'
import { t } from '@/locales'
import { taskNotifications } from '@/realtime/notices'
import { coreTransWorkerTransport } from '@/realtime/line'
import { useLocalRecordingsStore } from '../store'
import { ADA, enterDesktop, enterPhone, settle, taskState } from '../testing/shells'

/** Long enough for everything that doesn't wait for it to be over. */
const WORKER_ANSWERS_MS = 200

/**
 * A frame of one repeated value shows in the result where it went. The default of 2048 samples
 * makes 4096 bytes.
 */
const frameOf = (value: number, samples = 2048) => new Int16Array(samples).fill(value)

function watchNotices(): string[] {
  const notices: string[] = []
  vi.spyOn(taskNotifications, 'notify').mockImplementation(
    (notice, generation = taskNotifications.token()) => {
      // A notice raised with the token of an earlier phase is left out. One raised without a token
      // gets the current one and is kept.
      if (generation === taskNotifications.token()) notices.push(notice.message)
    },
  )
  return notices
}

const standing = () => usePersistentToast().toasts.map(({ message }) => message)

function setUp() {
  const shell = enterDesktop()
  const samples = () => shell.appended.flatMap((piece) => [...new Int16Array(piece.buffer)])
  // Throws when nothing has been appended yet, so a case may call it only after its first sound
  // has gone out.
  const handle = () => shell.storage.append.mock.calls[0]![0]
  return { ...shell, store: useLocalRecordingsStore(), notices: watchNotices(), samples, handle }
}

describe('on the desktop', () => {
  it('keeps every frame in order, those before the shell answers and those that the worker still holds', async () => {
    const { store, library, samples, appended } = setUp()
    vi.spyOn(coreTransWorkerTransport, 'startRecordingCopy').mockImplementation((onFrame) => async () => {
      // The last frame comes only after this delay, so the end of the session has to wait for the
      // copy to stop before it flushes and closes.
      await sleep(WORKER_ANSWERS_MS)
      onFrame(frameOf(40))
    })
    const answer = library.hold('begin')
    store.syncCapture(taskState('running'))
    const reused = frameOf(0)
    // One buffer is refilled for all 40 frames. Without a copy in the queue, each would arrive
    // holding 39.
    for (let index = 0; index < 40; index += 1) store.capture.push(reused.fill(index))
    await vi.advanceTimersByTimeAsync(1000)
    answer()
    store.syncCapture(taskState('stopping'))
    const completing = store.complete(1, ADA.userId)
    // One millisecond before the worker is done the task must not yet count as ended.
    await vi.advanceTimersByTimeAsync(WORKER_ANSWERS_MS - 1)
    expect(library.rowsOf(ADA)[0]?.taskEndedAt).toBeUndefined()
    await vi.advanceTimersByTimeAsync(1)
    await completing

    expect(samples()).toEqual(Array.from({ length: 41 * 2048 }, (_, at) => Math.floor(at / 2048)))
    // The 40 frames wait together for the begin and form one batch of 163,840 bytes, which goes
    // out as 65,536, 65,536 and 32,768.
    expect(Math.max(...appended.map((piece) => piece.length))).toBe(65_536)
    expect(library.rowsOf(ADA)).toMatchObject([{ state: 'ready', taskEndedAt: expect.any(Number) }])
  })

  it('resumes only when the part before is closed, and records nothing of the pause', async () => {
    const { store, library, samples } = setUp()
    store.syncCapture(taskState('running'))
    store.capture.push(frameOf(1, 1))
    // The first part can't close until `close()` is called, and the second session's begin waits
    // for exactly that.
    const close = library.hold('finish')
    store.syncCapture(taskState('paused'))
    // No session is open in the pause, so this frame goes nowhere. The 3 pushed below waits in the
    // new session's queue.
    store.capture.push(frameOf(2, 1))
    store.syncCapture(taskState('resuming', 1, true))
    store.capture.push(frameOf(3, 1))
    await vi.advanceTimersByTimeAsync(1000)
    expect(library.callsOf('begin')).toHaveLength(1)
    close()
    await settle()
    expect(library.callsOf('begin')[1]).toMatchObject({ metadata: { resuming: true } })
    expect(samples()).toEqual([1, 3])
  })

  it('says nothing when the library does not want the task', async () => {
    const { store, library, notices, appended } = setUp()
    library.autoSaveEnabled = false
    store.syncCapture(taskState('running'))
    await settle()
    // These 2 ** 21 samples are 4 MiB, twice what the page may hold. The queue was dropped when
    // the library declined, so it ignores them and no overflow is reported.
    store.capture.push(frameOf(1, 2 ** 21))
    await store.capture.finish()
    expect([notices, appended]).toEqual([[], []])
  })

  type Shell = ReturnType<typeof setUp>
  // Each row gives a name, the cause, the samples that must arrive and whether sound is lost. In
  // the last row, 2 ** 20 + 1 samples are 2,097,154 bytes, two above the limit: that frame alone
  // is refused, and the later ones still arrive.
  it.each<[string, (shell: Shell) => unknown, number[], boolean]>([
    [
      'a full disk',
      ({ library, handle }) => {
        library.emit('stopped', { handle: handle(), reason: 'RECORDING_LOW_SPACE' })
        library.refuse('begin', new Error('RECORDING_LOW_SPACE'))
      },
      [1, 2, 3],
      false,
    ],
    [
      'a refused append',
      ({ storage }) => storage.append.mockRejectedValueOnce(new Error('failed')),
      [1, 2, 3],
      false,
    ],
    [
      'an append that arrives late',
      ({ storage, appended }) =>
        storage.append.mockImplementationOnce(async (_handle, pcm) => {
          // Longer than the 5 s given to an append, but within the 30 s for a late one. The piece
          // is not sent again, or 2 would be there twice.
          await sleep(5500)
          appended.push(pcm as Uint8Array)
        }),
      [1, 2, 3],
      false,
    ],
    [
      'an append that never arrives',
      ({ storage }) => storage.append.mockReturnValueOnce(new Promise(() => {})),
      [1, 3],
      true,
    ],
    [
      'more sound than the page may hold',
      ({ store }) => store.capture.push(frameOf(9, 2 ** 20 + 1)),
      [1, 2, 3],
      true,
    ],
  ])('goes on after %s, and tells only of sound that is lost', async (_name, cause, kept, isLost) => {
    const shell = setUp()
    const { store, library, storage, notices, samples } = shell
    store.syncCapture(taskState('running'))
    store.capture.push(frameOf(1, 1))
    await vi.advanceTimersByTimeAsync(500)
    // A reconnection begins a new phase of notices, but no new recording.
    taskNotifications.sync('scope', 1, 'resuming')
    taskNotifications.sync('scope', 1, 'running')
    // A stop that names another handle must not touch this recording.
    library.emit('stopped', { handle: 'of another', reason: 'RECORDING_WRITE_FAILED' })
    cause(shell)
    store.capture.push(frameOf(2, 1))
    await vi.advanceTimersByTimeAsync(6000)
    store.capture.push(frameOf(3, 1))
    // An append that never arrives counts as lost only after 0.5 s for its batch, 5 s for the
    // answer and 30 s for the late arrival: 35.5 s, within the 46 s that pass here.
    await vi.advanceTimersByTimeAsync(40_000)
    expect(notices).toEqual(isLost ? [t('settingsStorage.recordingFailed')] : [])
    expect(samples()).toEqual(kept)
    // Beginning again after a failure must leave a single row for the task, still recording.
    expect(library.rowsOf(ADA).map(({ state }) => state)).toEqual(['recording'])
    // Whoever quits in the middle of the task never comes to its end.
    store.capture.push(frameOf(4, 1))
    await vi.advanceTimersByTimeAsync(500)
    // The flag travels with the next sound, so the shell knows of the gap even when `taskEnded` is
    // never called.
    expect(storage.append).toHaveBeenLastCalledWith(expect.anything(), expect.anything(), isLost)
    const ended = vi.spyOn(storage, 'taskEnded')
    await store.complete(1, ADA.userId)
    expect(ended).toHaveBeenCalledWith(ADA, 1, isLost)
  })

  it('says that the disk is full until there is room, and that the end of the meeting is missing', async () => {
    const { store, library, storage, notices, handle } = setUp()
    const full = new Error('RECORDING_LOW_SPACE')
    const fill = () => {
      storage.append.mockRejectedValueOnce(full)
      vi.spyOn(storage, 'begin').mockRejectedValue(full)
      store.capture.push(frameOf(1, 1))
      // Time for the failed append and several new begins, 5 s apart, which are all refused.
      return vi.advanceTimersByTimeAsync(20_000)
    }
    store.syncCapture(taskState('running'))
    await settle()
    await fill()
    expect(standing()).toEqual([t('recordings.lowSpace')])
    vi.mocked(storage.begin).mockRestore()
    // More than one retry pause, so a begin succeeds, the message goes and the sound that waited
    // is saved without a notice.
    await vi.advanceTimersByTimeAsync(6000)
    expect([standing(), notices, handle()]).toEqual([[], [], expect.any(String)])

    await fill()
    const ended = vi.spyOn(storage, 'taskEnded')
    // The end cuts the retry pause short. That last begin is refused too, so the waiting sound is
    // dropped and now counts as lost.
    await store.complete(1, ADA.userId)
    expect([standing(), notices]).toEqual([[], [t('settingsStorage.recordingFailed')]])
    expect(ended).toHaveBeenCalledWith(ADA, 1, true)
    expect(library.rowsOf(ADA)).toHaveLength(1)
  })

  it('gives up at once, and says so, when the recording was deleted in a pause', async () => {
    const { store, storage, notices } = setUp()
    const begin = vi.spyOn(storage, 'begin').mockRejectedValue(new Error('RECORDING_DELETED'))
    store.syncCapture(taskState('resuming', 1, true))
    await vi.advanceTimersByTimeAsync(60_000)
    // A minute would hold many retries; a deleted recording gets none.
    expect(begin).toHaveBeenCalledOnce()
    expect(notices).toEqual([t('settingsStorage.recordingFailed')])
  })

  it('lets the end of a task wait for no disk, and hands over what it can', async () => {
    const { store, library, storage, samples } = setUp()
    store.syncCapture(taskState('running'))
    await settle()
    storage.append.mockRejectedValueOnce(new Error('failed'))
    store.capture.push(frameOf(1, 1))
    await vi.advanceTimersByTimeAsync(500)
    // The append has failed and the session is in its 5 s pause. Finishing ends the pause at once,
    // and the new recording takes the frame.
    await store.capture.finish()
    expect(samples()).toEqual([1])

    store.syncCapture(taskState('running', 2))
    await settle()
    // This time the last chance fails as well, yet the recording must still be closed.
    storage.append.mockRejectedValue(new Error('failed'))
    store.capture.push(frameOf(2, 1))
    await vi.advanceTimersByTimeAsync(500)
    await store.capture.finish()
    expect(library.rowsOf(ADA).map(({ state }) => state)).toEqual(['ready', 'ready'])
  })

  it('holds nothing back once the page is about to be left', async () => {
    const { store, samples } = setUp()
    store.syncCapture(taskState('running'))
    await settle()
    store.capture.push(frameOf(1, 1))
    window.dispatchEvent(new Event('beforeunload'))
    // The first frame was waiting for its batch when the event came; this one must go out by its
    // own push.
    store.capture.push(frameOf(2, 1))
    await settle()
    expect(samples()).toEqual([1, 2])
  })

  it('gives up a begin after five seconds and closes the recording that comes late', async () => {
    const { store, library, notices } = setUp()
    const answer = library.hold('begin')
    store.syncCapture(taskState('running'))
    await vi.advanceTimersByTimeAsync(5000)
    answer()
    await settle()
    // The session gave up on the handle, but its close still waits for it, so the late recording
    // doesn't stay open.
    expect(library.rowsOf(ADA)).toMatchObject([{ state: 'ready' }])
    expect(notices).toEqual([])
  })

  it('does not blame a new task for the failure of the one before', async () => {
    const { store, library, notices } = setUp()
    library.refuse('finish', new Error('failed'))
    store.syncCapture(taskState('running'))
    await settle()
    store.syncCapture(taskState('running', 2))
    await settle()
    // No sound was waiting when the finish failed, so nothing is lost and neither task gets a
    // notice.
    expect(notices).toEqual([])
  })
})

describe('on a phone', () => {
  it('never begins a recording that was ended before its turn', async () => {
    const { plugin } = enterPhone()
    const store = useLocalRecordingsStore()
    store.syncCapture(taskState('running'))
    // The pause comes in the same turn, before the begin has run. On a phone a late begin would
    // record what is said in the pause.
    store.syncCapture(taskState('paused'))
    await settle()
    expect(plugin.rowsOf(ADA)).toEqual([])
  })

  it('learns of a failure that happened while the page was asleep', async () => {
    const { plugin } = enterPhone()
    const notices = watchNotices()
    useLocalRecordingsStore().syncCapture(taskState('running'))
    await settle()
    // Only the stored error is set and no stop event is sent, so the page has to ask for it on
    // becoming visible.
    plugin.captureError = 'RECORDING_LOW_SPACE'
    document.dispatchEvent(new Event('visibilitychange'))
    await settle()
    // Lack of space shows as a standing message, not as a notice of lost sound.
    expect([notices, standing()]).toEqual([[], [t('recordings.lowSpace')]])
    expect(plugin.rowsOf(ADA)).toMatchObject([{ state: 'ready' }])
  })
})
