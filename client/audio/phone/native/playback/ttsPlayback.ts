/** Plays encoded sound through the phone's native session, one clip at a time. */
import { phoneAudioPort } from '../../port'
import type {
  MobileAudioSession,
  MobilePlayOptions,
  MobileTtsPlayback,
  NativePlaybackEvent,
} from '../../types'

const PROGRESS_INTERVAL_MS = 250
/** Between two progress events the position is guessed, but no further than this. */
const MAX_GUESS_S = 0.25

interface Position {
  source: string
  currentTime: number
  duration: number
}

/** Where the clip is: what the phone last said, carried on while it plays. */
function createPositionReader() {
  let last: Position | null = null
  let saidAt = 0
  let isAdvancing = false

  function read(rate: number): Position | null {
    // A paused or unreported clip is returned as it was last known, as a copy, so a caller can't
    // change the reader's state.
    if (!last || !isAdvancing) return last && { ...last }
    // After 100 ms at rate 1.5 the guess adds 0.15 s; after 400 ms it adds 0.25 × 1.5 = 0.375 s
    // and then stands still until the phone reports again.
    const sinceS = Math.min(MAX_GUESS_S, Math.max(0, (performance.now() - saidAt) / 1000))
    const currentTime = last.currentTime + sinceS * rate
    const isLimited = Number.isFinite(last.duration)
    return { ...last, currentTime: isLimited ? Math.min(last.duration, currentTime) : currentTime }
  }

  return {
    read,
    reset(source: string | null): void {
      last = source === null ? null : { source, currentTime: 0, duration: Number.NaN }
      isAdvancing = false
    },
    follow({ playbackId, positionSeconds, durationSeconds, state }: NativePlaybackEvent): void {
      // An event without a usable position and duration changes nothing here, not even whether the
      // clip advances. A NaN duration fails the comparison with 0 too.
      if (!Number.isFinite(positionSeconds) || !(durationSeconds > 0) || durationSeconds === Infinity) return
      last = { source: playbackId, currentTime: Math.max(0, positionSeconds), duration: durationSeconds }
      saidAt = performance.now()
      isAdvancing = state === 'playing'
    },
    freeze(rate: number): void {
      // Read while still advancing: with the flag cleared first, the guessed part would be lost
      // and the position would jump back.
      last = read(rate)
      isAdvancing = false
    },
  }
}

export function createPlayback(phone: MobileAudioSession, observeProgress: boolean): MobileTtsPlayback {
  const position = createPositionReader()
  // The native id of the clip that pause, resume and volume act on. It is null while a clip is
  // still starting.
  let current: string | null = null
  // Raised by each stop, and so by each play. A play that finds another number than its own has
  // been overtaken.
  let generation = 0
  let isDisposed = false
  let volume = 1
  let rate = 1

  async function open(): Promise<boolean> {
    if (!isDisposed) await phone.session()
    return !isDisposed
  }

  // All state is cleared before the first wait, so callers see the clip gone at once, even while
  // the phone is still stopping it.
  async function stop(): Promise<void> {
    const playing = current
    generation += 1
    current = null
    position.reset(null)
    if (playing !== null) await (await phone.session()).stopPlayback(playing)
  }

  async function play(options: MobilePlayOptions): Promise<boolean> {
    if (isDisposed) throw new Error('mobile_playback_closed')
    const { audioDataBase64, onProgress, signal } = options
    // Counted before anything is waited for, so that the newest call wins.
    const stopped = stop()
    // stop() has already raised the number by now, as it runs up to its first wait without a
    // break.
    const own = generation
    const isOurs = (): boolean => !isDisposed && own === generation && !signal?.aborted
    await stopped
    if (!isOurs()) return false
    volume = options.volume
    rate = options.playbackRate ?? 1
    const session = await phone.session()
    if (!isOurs()) return false
    // The source is provisional until the first event with a usable position brings the native id.
    // Without observation no position is kept, and readers get null.
    position.reset(observeProgress ? `native:${own}` : null)

    // A clip can end before play() has answered with its id. Without this flag the ended clip
    // would then become the current one.
    let isFinished = false
    const onEvent = (event: NativePlaybackEvent): void => {
      if (isDisposed || own !== generation) return
      const { state, positionSeconds, errorCode } = event
      if (observeProgress) position.follow(event)
      onProgress?.(positionSeconds, state)
      if (state !== 'completed' && state !== 'cancelled' && state !== 'failed') return
      isFinished = true
      // Cleared before the callbacks, so hasPlayback() is already false when they run.
      current = null
      if (state === 'completed') options.onEnded()
      if (state === 'failed') options.onFailed?.(errorCode ?? 'native_playback_failed')
    }
    const playbackId = await session.play({
      audioDataBase64,
      volume,
      rate,
      onEvent,
      progressEvents: observeProgress || onProgress !== undefined,
      ...(observeProgress && !onProgress && { progressIntervalMs: PROGRESS_INTERVAL_MS }),
    })
    // Overtaken, aborted or disposed during the start: the id was never stored in current, so no
    // other stop can reach this clip.
    if (!isOurs()) {
      if (!isFinished) await session.stopPlayback(playbackId)
      return false
    }
    if (!isFinished) current = playbackId
    return true
  }

  return {
    prepare: open,
    recover: open,
    play,
    stop,
    async setVolume(next) {
      // Counts for the running clip only, as the next play brings its own volume.
      volume = next
      const playing = current
      if (playing !== null) await (await phone.session()).setPlaybackOptions(playing, { volume, rate })
    },
    async pause() {
      const playing = current
      if (playing === null) return
      // Frozen before waiting for the phone, so the position doesn't run on meanwhile. After
      // resume() it advances again only with the next "playing" event.
      position.freeze(rate)
      await (await phone.session()).pausePlayback(playing)
    },
    async resume() {
      const playing = current
      if (playing === null) return false
      await (await phone.session()).resumePlayback(playing)
      return true
    },
    hasPlayback: () => current !== null,
    readPlaybackPosition: () => (current === null ? null : position.read(rate)),
    async dispose() {
      // Set before stopping, so a play still waiting for the phone gives up.
      isDisposed = true
      await stop()
    },
  }
}

export function createMobileTtsPlayback({ observeProgress = false } = {}): MobileTtsPlayback | null {
  const phone = phoneAudioPort.getMobileAudioSession()
  return phone && createPlayback(phone, observeProgress)
}
