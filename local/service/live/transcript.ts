import type { Result } from './recogniser'

export interface Sentence {
  sentenceId: number
  segmentIndex: number
  startMs: number
  endMs: number
  speaker: string
  lang: string
  text: string
  /** Translations by language, in the order in which the task wants them. */
  translations: Map<string, string>
}

/** What stays of a task's results: the sentences that were ended. */
export class Transcript {
  latest: Sentence | null = null
  private readonly byId = new Map<number, Sentence>()

  /** As they began. In a call one may end before those that began earlier. */
  get sentences(): Sentence[] {
    return [...this.byId.values()].toSorted((a, b) => a.sentenceId - b.sentenceId)
  }

  restore(sentences: Sentence[]): void {
    for (const sentence of sentences) this.byId.set(sentence.sentenceId, sentence)
  }

  add({ action, data }: Result): void {
    if (!data.sentenceEnd) return
    const { sentenceEnd: _, transType: __, ...sentence } = data
    if (action === 'translation') {
      this.byId.get(data.sentenceId)?.translations.set(data.lang, data.text)
      return
    }
    this.latest = { ...sentence, translations: new Map() }
    this.byId.set(data.sentenceId, this.latest)
  }
}
