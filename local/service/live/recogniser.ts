import { SCRIPT, steps, textOf } from './script'

const BYTES_PER_MS = 32
/** Loudness (root mean square of 16-bit samples) above which a piece counts as speech. */
const SPEECH_LEVEL = 200
const STEP_MS = 260
const SENTENCE_PAUSE_MS = 600

/** The languages of a task, as its start named them. */
export interface Languages {
  /** Spoken language and pair of each side. */
  sides: [Side, Side]
}

export interface Side {
  lang: string
  /** Every translation wanted of this side's speech. */
  targets: string[]
}

export interface Result {
  action: 'asr' | 'translation'
  data: Record<string, unknown>
}

/**
 * Speaks its way through the script for as long as it hears something: time is the time of the sound
 * that arrived, so missing sound is missing text.
 */
export class Recogniser {
  audioMs = 0
  private sentence = 0
  private voicedMs = 0
  private quietMs = 0
  private said = 0
  private startMs = 0

  constructor(
    private languages: Languages,
    private emit: (result: Result) => void,
  ) {}

  setLanguages(languages: Languages): void {
    this.languages = languages
  }

  hear(pcm: Buffer): void {
    const ms = pcm.length / BYTES_PER_MS
    this.audioMs += ms
    if (loudness(pcm) < SPEECH_LEVEL) {
      this.quietMs += ms
      if (this.said > 0 && this.quietMs >= SENTENCE_PAUSE_MS) this.finish()
      return
    }
    if (this.voicedMs === 0) this.startMs = this.audioMs - ms
    this.quietMs = 0
    this.voicedMs += ms
    this.speak()
  }

  /** The end of a connection ends the sentence that is being said. */
  flush(): void {
    if (this.said > 0) this.finish()
  }

  private current() {
    const turn = SCRIPT[this.sentence % SCRIPT.length]!
    const side = this.languages.sides[turn.side]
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
    this.send('asr', side, side.targets[0]!, side.lang, words.slice(0, heard).join('').trimEnd(), false)
    for (const target of side.targets) {
      const translated = steps(textOf(turn, target), target)
      const ready = Math.floor(((heard - 1) / words.length) * translated.length)
      if (ready < 1) continue
      this.send('translation', side, target, target, translated.slice(0, ready).join('').trimEnd(), false)
    }
  }

  private finish(): void {
    const { turn, side } = this.current()
    this.send('asr', side, side.targets[0]!, side.lang, textOf(turn, side.lang), true)
    for (const target of side.targets)
      this.send('translation', side, target, target, textOf(turn, target), true)
    this.sentence += 1
    this.voicedMs = 0
    this.said = 0
  }

  private send(
    action: Result['action'],
    side: Side,
    target: string,
    lang: string,
    text: string,
    sentenceEnd: boolean,
  ): void {
    this.emit({
      action,
      data: {
        transType: `${side.lang}-${target}`,
        sentenceId: this.sentence + 1,
        segmentIndex: 0,
        text,
        lang,
        sentenceEnd,
        startMs: Math.round(this.startMs),
        endMs: Math.round(this.audioMs),
        speaker: this.current().turn.speaker,
      },
    })
  }
}

function loudness(pcm: Buffer): number {
  const samples = Math.floor(pcm.length / 2)
  if (samples === 0) return 0
  let sum = 0
  for (let index = 0; index < samples; index += 1) sum += pcm.readInt16LE(index * 2) ** 2
  return Math.sqrt(sum / samples)
}

const list = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string') : []

const spoken = (source: unknown, target: string): string => {
  if (typeof source === 'string' && source && source !== 'auto') return source
  return target.startsWith('en') ? 'zh' : 'en'
}

/** Reads a start's or resume's languages: two-way, one-way, or one language into many. */
export function languagesOf(start: Record<string, unknown>): Languages {
  const pairs = list(start.transLangList).map((pair) => {
    const cut = pair.indexOf('-')
    return cut < 0
      ? { lang: '', targets: [pair] }
      : { lang: pair.slice(0, cut), targets: [pair.slice(cut + 1)] }
  })
  const targets = list(start.targetLangs)
  if (start.modeCode === 'pair' && pairs.length > 1) {
    return { sides: [pairs[0]!, pairs[1]!].map(known) as [Side, Side] }
  }
  const wanted = targets.length > 0 ? targets : pairs.flatMap((pair) => pair.targets)
  const first = wanted[0] ?? 'zh'
  const lang = spoken(start.sourceLang ?? pairs[0]?.lang, first)
  const others = wanted.filter((target) => target !== lang)
  const side = { lang, targets: others.length > 0 ? others : [first] }
  return { sides: [side, side] }
}

function known(side: Side): Side {
  return { ...side, lang: spoken(side.lang, side.targets[0]!) }
}
