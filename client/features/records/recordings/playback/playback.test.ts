/*
 * Plays recordings through the store, against a fake audio element on the desktop and a fake
 * plugin on the phone. The desktop tests look at the element's source, position and paused state
 * next to the store's phase. The phone tests send reports by hand and check which of them the
 * store follows. Time limits are reached by advancing the timers, so a start that never finishes
 * costs no real waiting.
 */
import { describe, expect, it, vi } from 'vitest'
import { useAccountContextStore } from '@/core/account'
import { t } from '@/locales'
import { useLocalRecordingsStore } from '../store'
import {
  enterDesktop,
  enterPhone,
  nativeError,
  recordingRow,
  settle,
  signInAs,
  taskState,
} from '../testing/shells'

const ROW = recordingRow(1)

/**
 * Stands in for the audio element with just what the player uses. It sends no events of its own
 * accord apart from the one in load(), so the tests dispatch "ended" themselves.
 */
class FakeAudio extends EventTarget {
  src = ''
  currentTime = 0
  paused = true
  play = async () => void (this.paused = false)
  pause = () => void (this.paused = true)
  removeAttribute = () => void (this.src = '')
  load(): void {
    this.currentTime = 0
    // Like a real element that loses its source, it reports a time of 0 a moment later. A player
    // that listened to this would lose the position to resume from.
    setTimeout(() => this.dispatchEvent(new Event('timeupdate')))
  }
}

describe('on the desktop', () => {
  function setUp() {
    const shell = enterDesktop()
    const audio = new FakeAudio()
    // A plain function, because the player calls it with new, which an arrow function doesn't
    // allow. The object it returns takes the place of the new instance, so the test holds the same
    // element as the player.
    vi.stubGlobal('Audio', function createAudio() {
      return audio
    })
    return { ...shell, audio, store: useLocalRecordingsStore() }
  }

  // Playing the row that is already playing pauses it, and the next play resumes. The seek to 1000
  // ends at 60, and a single call of playUrl shows that the resume used the loaded source. After
  // the end, the position is back at 0.
  it('resumes with the grant that it has, and starts an ended recording again', async () => {
    const { store, storage, audio } = setUp()
    await store.play(ROW)
    store.seek(1000)
    await store.play(ROW)
    expect([store.phase, audio.paused]).toEqual(['paused', true])
    await store.play(ROW)
    expect([store.phase, audio.currentTime, storage.playUrl.mock.calls.length]).toEqual(['playing', 60, 1])
    audio.dispatchEvent(new Event('ended'))
    await store.play(ROW)
    expect([store.phase, audio.currentTime]).toEqual(['playing', 0])
  })

  it('goes on from where the user went back to after the end', async () => {
    const { store, audio } = setUp()
    await store.play(ROW)
    audio.dispatchEvent(new Event('ended'))
    // A seek after the end turns the ended state into a paused one, so the next play resumes at 45
    // instead of starting at 0.
    store.seek(45)
    await store.play(ROW)
    expect([store.phase, audio.currentTime]).toEqual(['playing', 45])
  })

  it('keeps the position when it is paused while preparing', async () => {
    const { store, audio, storage } = setUp()
    // The first play() never resolves, which holds the store in its preparing phase.
    vi.spyOn(audio, 'play').mockReturnValueOnce(new Promise(() => {}))
    void store.play(ROW)
    await settle()
    store.seek(20)
    store.pause()
    await settle()
    // Pausing this early empties the source and revokes the grant. The position of 20 must still
    // outlast the element's report of 0.
    expect([audio.src, storage.revokePlayback.mock.calls.length]).toEqual(['', 1])
    await store.play(ROW)
    expect([store.phase, audio.currentTime]).toEqual(['playing', 20])
  })

  type Store = ReturnType<typeof useLocalRecordingsStore>
  // Each of these changes must silence the desktop player, whether it is already playing or still
  // waiting for its URL.
  describe.each<[string, (store: Store) => unknown]>([
    ['another user signs in', () => signInAs(8)],
    ['the workspace changes', () => useAccountContextStore().switchToEnterprise(5)],
    ['a task starts', (store) => store.syncCapture(taskState('starting', null))],
    ['a voice sample is recorded', (store) => store.claimClone()],
    ['the recording is deleted', (store) => store.remove([ROW])],
  ])('when %s', (_name, change) => {
    it.each(['playing', 'waiting for its grant'])('falls silent while %s', async (moment) => {
      const { store, audio, storage, toasts } = setUp()
      // Does nothing in the playing case, where the URL came at once. In the other case it becomes
      // the resolver of the pending request.
      let grant = (_url: string): void => {}
      if (moment !== 'playing') storage.playUrl.mockReturnValue(new Promise((resolve) => (grant = resolve)))
      void store.play(ROW)
      await settle()
      await change(store)
      // The URL arrives after the change, and the outdated start must not load it.
      grant('late')
      // Longer than the time allowed for preparing, so a failure message that came late would show
      // up in toasts.
      await vi.advanceTimersByTimeAsync(20_000)
      expect(audio).toMatchObject({ src: '', paused: true })
      expect(store).toMatchObject({ phase: 'closed', currentId: null, waveform: [] })
      expect(toasts).toEqual([])
    })
  })

  it('fails once when no grant comes, and can be tried again', async () => {
    const { store, storage, toasts } = setUp()
    // Only the first request hangs, so the second play gets its URL and proves that the failure
    // left nothing blocked.
    storage.playUrl.mockReturnValueOnce(new Promise(() => {}))
    void store.play(ROW)
    await vi.advanceTimersByTimeAsync(15_000)
    expect([store.phase, toasts]).toEqual(['failed', [t('recordings.playFailed')]])
    await store.play(ROW)
    expect(store.phase).toBe('playing')
  })

  // The phase stays closed, not failed: the attempt is turned down with its own message before any
  // playback begins.
  it('refuses to play into a running task', async () => {
    const { store, toasts } = setUp()
    store.syncCapture(taskState('starting', null))
    await store.play(ROW)
    expect([store.phase, toasts]).toEqual(['closed', [t('recordings.pauseTranslation')]])
  })
})

describe('on a phone', () => {
  it.each([true, false])('follows the plugin, but no stale report (operations: %s)', async (operations) => {
    const { plugin } = enterPhone({ operations })
    const store = useLocalRecordingsStore()
    await store.play(ROW)
    store.seek(12)
    store.setRate(2)
    await settle()
    const now = { ...plugin.playback, position: 50 }
    // The three variants are a revision already seen, a newer one with another token, and a newer
    // one for another recording. Each carries the position 50, so a store that is still at 12 has
    // followed none of them.
    for (const stale of [{}, { revision: 99, token: 'other' }, { revision: 99, id: 'other' }]) {
      plugin.emit('playback', { ...now, ...stale })
    }
    expect(store).toMatchObject({ phase: 'playing', position: 12, rate: 2, waveform: [0, 128, 255, 64] })
    await store.play(ROW)
    // The pause reaches the plugin here as a second play with paused set, which hands over the
    // position and names the token it replaces.
    expect(plugin.callsOf('play')[1]).toMatchObject({ paused: true, position: 12, previousToken: now.token })
    // Closing names no recording, and the report must be accepted all the same. Afterwards no
    // listener may remain on the plugin.
    plugin.report({ phase: 'closed', id: null })
    await settle()
    expect([store.currentId, plugin.listenerCount()]).toEqual([null, 0])
  })

  it('stops a player that never gets ready', async () => {
    const { plugin, toasts } = enterPhone()
    const store = useLocalRecordingsStore()
    // The plugin accepts the play but never reports that it sounds, so only the time limit can end
    // the wait. The player must be stopped as well, and the user told just once.
    plugin.startsPlaying = false
    await store.play(ROW)
    await vi.advanceTimersByTimeAsync(15_000)
    expect([store.phase, plugin.playback.phase, toasts.length]).toEqual(['failed', 'closed', 1])
  })

  it('fails the start of a task, and stops the sound itself, when the hand-off is refused', async () => {
    const { plugin } = enterPhone()
    const store = useLocalRecordingsStore()
    await store.play(ROW)
    plugin.refuse('setPlaybackBusy', nativeError('recording:io'))
    store.syncCapture(taskState('starting', null))
    // The refusal reaches whoever waits for the hand-off, so the task doesn't start as if the
    // audio were free. The player is stopped by a separate call and closes even so.
    await expect(store.waitForRecordingHandoff()).rejects.toThrow('recording:io')
    await settle()
    expect([store.phase, plugin.playback.phase]).toEqual(['closed', 'closed'])
  })
})
