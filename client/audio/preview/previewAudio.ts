/*
 * Gives previews one player interface: a class over the phone's native audio where a session and a
 * playback exist, and the browser's audio element elsewhere. In the class, load and play both go
 * through prepare, which downloads and inspects the current source and keeps its encoded text;
 * play then hands that text to the playback. Progress reports feed the position that currentTime
 * extrapolates. A generation number, raised by each play, pause, restart and clearing, tells a
 * play that was waiting whether it has been overtaken.
 */
import { phoneAudioPort } from '../phone/port'
import type { MobileAudioSession, MobileTtsPlayback } from '../phone/types'
import { downloadPreview } from './download'

/** Between two reports the position is guessed, but no further than this. */
const LONGEST_GUESS_SECONDS = 0.25

type Handler = ((event: Event) => unknown) | null
type Playback = Pick<MobileTtsPlayback, 'play' | 'pause' | 'resume' | 'stop' | 'hasPlayback'>

const cancelled = (): Error => new Error('preview_cancelled')
const noteFailure = (error: unknown): void => console.debug('[PreviewAudio] Not stopped:', error)

/** What previews use of an audio element, played by the phone's native audio. */
export class NativePreviewAudio extends EventTarget {
  src: string
  preload = 'auto'
  duration = 0
  readyState = 0
  onended: Handler = null
  onerror: Handler = null
  ontimeupdate: Handler = null
  onloadedmetadata: Handler = null

  private position = 0
  private positionUpdatedAt = 0
  private advancing = false
  /**
   * Set together with loadedSource, which says which address this text belongs to; src may change
   * at any time without touching either.
   */
  private encoded = ''
  private loadedSource = ''
  private loading: { source: string; controller: AbortController; done: Promise<void> } | undefined
  private generation = 0
  private readonly audio: Pick<MobileAudioSession, 'session'>
  private readonly playback: Playback

  constructor(src: string, audio: Pick<MobileAudioSession, 'session'>, playback: Playback) {
    super()
    this.src = src
    this.audio = audio
    this.playback = playback
  }

  /**
   * With the last report at 1.0 s, 100 ms later this gives 1.1 and 600 ms later 1.25, never beyond
   * the duration. Before a sample is loaded the duration is 0, and so is the answer.
   */
  get currentTime(): number {
    const sinceReport = this.advancing ? (performance.now() - this.positionUpdatedAt) / 1000 : 0
    return Math.min(this.duration, this.position + Math.min(sinceReport, LONGEST_GUESS_SECONDS))
  }
  /**
   * Going back to the start stops the playback instead of seeking, and the raised generation
   * cancels a play that is still waiting. The loaded sample is kept.
   */
  set currentTime(seconds: number) {
    if (seconds !== 0) throw new Error('native_preview_only_supports_restart')
    this.halt(0)
    this.playback.stop().catch(() => this.fail())
  }

  load(): void {
    if (!this.src) return this.clear()
    const prepared = this.prepare()
    // Prepare has run up to its first wait, so loading is already set. The signal is taken now
    // because loading is emptied when the load ends; an aborted load was replaced or cleared and
    // must not raise an error event.
    const signal = this.loading?.controller.signal
    prepared.catch(() => signal?.aborted || this.fail())
  }

  async play(): Promise<void> {
    const own = ++this.generation
    // Must be compared before prepare, which makes loadedSource equal to src. Compared afterwards,
    // a new source would look unchanged and the old sample would be resumed.
    const isSameSource = this.loadedSource === this.src
    await this.prepare()
    // Something overtook this play while the sample loaded; starting now would make sound that
    // nobody waits for.
    if (own !== this.generation) throw cancelled()
    if (isSameSource && this.playback.hasPlayback()) return void (await this.playback.resume())
    await this.playback.play({
      audioDataBase64: this.encoded,
      volume: 1,
      onProgress: (seconds, state) => {
        this.position = seconds
        this.positionUpdatedAt = performance.now()
        this.advancing = state === 'playing'
        this.ontimeupdate?.(new Event('timeupdate'))
      },
      onEnded: () => {
        this.advancing = false
        this.position = this.duration
        this.onended?.(new Event('ended'))
      },
      onFailed: () => this.fail(),
    })
    // A pause or restart during the start itself comes too late for the check above, so the
    // playback is stopped once it has started.
    if (own !== this.generation) await this.playback.stop()
  }

  pause(): void {
    // The guessed position is read before halt ends the guessing, so a pause keeps the time shown
    // at that moment.
    this.halt(this.currentTime)
    if (this.playback.hasPlayback()) this.playback.pause().catch(() => this.fail())
    else this.playback.stop().catch(noteFailure)
  }

  /**
   * Only empties the address; a following load() then sees no source and clears the player.
   */
  removeAttribute(name: string): void {
    if (name === 'src') this.src = ''
  }

  private halt(position: number): void {
    this.generation += 1
    this.position = position
    this.advancing = false
  }

  private fail(): void {
    this.advancing = false
    this.onerror?.(new Event('error'))
  }

  private clear(): void {
    this.halt(0)
    this.loading?.controller.abort()
    this.loading = undefined
    this.encoded = this.loadedSource = ''
    this.readyState = 0
    this.playback.stop().catch(noteFailure)
  }

  /**
   * Returns at once for a loaded source, joins a load of the same source, and aborts a load of
   * another. So load() followed by play() downloads once.
   */
  private async prepare(): Promise<void> {
    const source = this.src
    if (this.encoded && this.loadedSource === source) return
    if (this.loading?.source !== source) {
      this.loading?.controller.abort()
      const controller = new AbortController()
      const done = this.fetchAndInspect(source, controller.signal).finally(() => {
        // A replaced load settles after its successor has begun; comparing controllers keeps it
        // from removing the successor's entry.
        if (this.loading?.controller === controller) this.loading = undefined
      })
      this.loading = { source, controller, done }
    }
    await this.loading.done
  }

  private async fetchAndInspect(source: string, signal: AbortSignal): Promise<void> {
    // The second condition catches a src that was changed without load() or play(), where nothing
    // has aborted the signal. It is asked after each wait, and nothing is stored until the last
    // check has passed.
    const isStale = (): boolean => signal.aborted || this.src !== source
    const encoded = await downloadPreview(source, signal).catch((error: unknown) => {
      throw isStale() ? cancelled() : error
    })
    if (isStale()) throw cancelled()
    const { durationSeconds } = await (await this.audio.session()).inspectAudio(encoded)
    if (isStale()) throw cancelled()
    this.encoded = encoded
    this.loadedSource = source
    this.duration = durationSeconds
    this.readyState = 1
    this.onloadedmetadata?.(new Event('loadedmetadata'))
    this.dispatchEvent(new Event('loadedmetadata'))
  }
}

export type PreviewAudio = HTMLAudioElement | NativePreviewAudio

export function createPreviewAudio(src = ''): PreviewAudio {
  const audio = phoneAudioPort.getMobileAudioSession()
  // A playback is asked for only when there is a session; if either is missing, the browser's
  // element is used.
  const playback = audio && phoneAudioPort.createMobileTtsPlayback()
  // An empty address would count as one that failed to load.
  return audio && playback ? new NativePreviewAudio(src, audio, playback) : new Audio(src || undefined)
}
