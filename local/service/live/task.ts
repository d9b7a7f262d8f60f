import type { TaskRequest } from '../../../src/shared/service/liveSocket'
import { text, type Fields } from '../http'
import type { VoiceRequest } from '../speech/voices'
import type { Connection } from './connection'
import { languagesOf } from './languages'
import { Recogniser, type Listener, type Result } from './recogniser'
import { Transcript } from './transcript'

/** A client that has closed doesn't say so while its task is paused. No meeting pauses for so long. */
const FORGOTTEN_AFTER_MS = 3 * 60 * 60_000

export type TaskState = 'starting' | 'running' | 'paused' | 'ended'

export interface TaskOwner {
  userId: string
  /** The organisation account that the task belongs to; null for the user's own space. */
  workspace: string | null
}

/** One interpretation task: what it heard, what it said, and the connection that it lives on now. */
export class LiveTask {
  state: TaskState = 'starting'
  connection: Connection | null = null
  startedAt = Date.now()
  endedAt = 0
  /** What the client said last to start or resume it. */
  start: TaskRequest
  /** Everything that the client said, pings left out. */
  readonly messages: Fields[] = []
  readonly transcript = new Transcript()
  /** Sound that came while the task wasn't running; such sound is neither kept nor counted. */
  strayAudioMs = 0
  chineseScript: string | null
  /** Language pairs that the service speaks aloud, and those whose voice is switched off. */
  spokenPairs: string[] = []
  readonly mutedPairs = new Set<string>()
  readonly voices = new Map<string, VoiceRequest>()
  readonly isPresentation: boolean
  private readonly pieces: Buffer[] = []
  private readonly recogniser: Recogniser
  private heardOn: Connection | null = null
  private forgetting: NodeJS.Timeout | undefined

  constructor(
    readonly id: number,
    readonly owner: TaskOwner,
    start: TaskRequest,
    readonly diarizationEnabled: boolean,
    public model: string,
    listener: Listener,
  ) {
    this.start = start
    this.chineseScript = text(start.chineseScript) || null
    this.isPresentation = start.speechShareMode === true
    const onResult = (result: Result): void => {
      this.transcript.add(result)
      listener.onResult(result)
    }
    this.recogniser = new Recogniser({ ...listener, onResult }, languagesOf(start), diarizationEnabled)
  }

  get audioMs(): number {
    return this.recogniser.audioMs
  }

  set audioMs(ms: number) {
    this.recogniser.audioMs = ms
  }

  get elapsedSeconds(): number {
    return Math.round(this.audioMs / 1000)
  }

  /** Every sample that was heard, in order. */
  get audio(): Buffer {
    return Buffer.concat(this.pieces)
  }

  get languages() {
    return this.recogniser.languages
  }

  /** Whether the sound was taken. */
  hear(pcm: Buffer): boolean {
    if (this.state !== 'running') {
      this.strayAudioMs += pcm.length / 32
      return false
    }
    this.pieces.push(pcm)
    // A pause and a lost line both end the connection, and the meeting's clock stands until there is another.
    this.recogniser.hear(pcm, this.heardOn !== this.connection)
    this.heardOn = this.connection
    return true
  }

  /** Takes up the languages that the client wants now. */
  speakAs(start: TaskRequest): void {
    this.start = start
    this.recogniser.languages = languagesOf(start)
  }

  /** Ends the sentence that is being said. */
  flush(): void {
    this.recogniser.flush()
  }

  pause(): void {
    this.flush()
    this.state = 'paused'
    clearTimeout(this.forgetting)
    this.forgetting = setTimeout(() => this.state === 'paused' && this.end(), FORGOTTEN_AFTER_MS).unref()
  }

  end(): void {
    if (this.state === 'ended') return
    if (this.state === 'running') this.flush()
    this.state = 'ended'
    this.endedAt = Date.now()
  }

  /** Cuts the line as a broken network does: no close frame. */
  drop(): void {
    this.connection?.socket.terminate()
  }
}

/** The task that a connection brought up or took over, until another connection takes it. */
export const taskOn = new WeakMap<Connection, LiveTask>()
