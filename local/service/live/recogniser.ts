import type { SentenceResult } from '../../../src/shared/service/liveSocket'
import { loudness, SPEECH_LEVEL } from '../sound'
import type { Languages, Side } from './languages'
import { SCRIPT, steps, textOf, type Turn } from './script'

const BYTES_PER_MS = 32
const STEP_MS = 260
const SENTENCE_PAUSE_MS = 600

/** The text of one sentence so far, as heard or in one translation. */
export interface Result {
  action: 'asr' | 'translation'
  data: SentenceResult
}

export interface Listener {
  onResult(result: Result): void
  onSentence(turn: Turn): void
}

/** Speaks its way through the script for as long as it hears something: missing sound is missing text. */
export class Recogniser {
  /** Of sound that arrived. */
  audioMs = 0
  /** Sentences are stamped by it. Sound that is lost on the way has taken its time all the same. */
  private meetingMs = 0
  /** When the meeting would have begun without its breaks. Null where only sound counts. */
  private begunAt: number | null = null
  private sentence = 0
  private voicedMs = 0
  private quietMs = 0
  private said = 0
  private startMs = 0

  constructor(
    private readonly listener: Listener,
    public languages: Languages,
    /** Whether it tells speakers apart. */
    public knowsSpeakers: boolean,
    private readonly script: readonly Turn[] = SCRIPT,
  ) {}

  /** `startsClock`: the meeting begins with this, or goes on after a break. */
  hear(pcm: Buffer, startsClock = false): void {
    const ms = pcm.length / BYTES_PER_MS
    if (startsClock) this.begunAt = Date.now() - Math.max(this.meetingMs, this.audioMs) - ms
    this.audioMs += ms
    this.meetingMs = Math.max(this.audioMs, this.begunAt === null ? 0 : Date.now() - this.begunAt)
    if (loudness(pcm) < SPEECH_LEVEL) {
      this.quietMs += ms
      if (this.said > 0 && this.quietMs >= SENTENCE_PAUSE_MS) this.finish()
      return
    }
    if (this.voicedMs === 0) this.startMs = Math.max(0, this.meetingMs - ms)
    this.quietMs = 0
    this.voicedMs += ms
    this.speak()
  }

  /** The end of a connection ends the sentence that is being said. */
  flush(): void {
    if (this.said > 0) this.finish()
  }

  private current() {
    const turn = this.script[this.sentence % this.script.length]!
    const side = this.languages[turn.side]
    return { turn, side, words: steps(textOf(turn, side.lang), side.lang) }
  }

  private speak(): void {
    const { turn, side, words } = this.current()
    const heard = Math.min(words.length, Math.floor(this.voicedMs / STEP_MS))
    if (heard <= this.said) return
    this.said = heard
    if (heard === words.length) {
      this.finish()
      return
    }
    this.send('asr', side, side.targets[0]!, words.slice(0, heard).join('').trimEnd(), false)
    for (const target of side.targets) {
      const translated = steps(textOf(turn, target), target)
      const ready = Math.floor(((heard - 1) / words.length) * translated.length)
      if (ready < 1) continue
      this.send('translation', side, target, translated.slice(0, ready).join('').trimEnd(), false)
    }
  }

  private finish(): void {
    const { turn, side } = this.current()
    this.send('asr', side, side.targets[0]!, textOf(turn, side.lang), true)
    for (const target of side.targets) this.send('translation', side, target, textOf(turn, target), true)
    this.sentence += 1
    this.voicedMs = 0
    this.said = 0
    this.listener.onSentence(turn)
  }

  private send(action: Result['action'], side: Side, target: string, text: string, isFinal: boolean): void {
    this.listener.onResult({
      action,
      data: {
        transType: `${side.lang}-${target}`,
        sentenceId: this.sentence + 1,
        segmentIndex: 0,
        text,
        lang: action === 'asr' ? side.lang : target,
        sentenceEnd: isFinal,
        startMs: Math.round(this.startMs),
        endMs: Math.round(this.meetingMs),
        speaker: this.knowsSpeakers ? this.current().turn.speaker : '1',
      },
    })
  }
}
