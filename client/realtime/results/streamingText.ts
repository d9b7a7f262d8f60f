/** The text per language pair as it comes in, shown until there are sentence records. */
import type { ResultSegment } from './resultMessages'

export interface TextStream {
  transType: string
  /** The tail that isn't final yet. */
  temp: string
  /** All final text so far. */
  text: string
  sentenceEnd: boolean
  /** ms */
  beginTime: number
  isPlaying: boolean
}

export interface TextMapEntry {
  source: TextStream
  target: TextStream
}

export type TextMap = Map<string, TextMapEntry>

const createStream = (): TextStream => ({
  transType: '',
  temp: '',
  text: '',
  sentenceEnd: false,
  beginTime: 0,
  isPlaying: false,
})

export function appendToStream(
  textMap: TextMap,
  transType: string,
  side: keyof TextMapEntry,
  result: ResultSegment,
): void {
  if (!transType) return
  if (!textMap.has(transType)) textMap.set(transType, { source: createStream(), target: createStream() })
  // Read back, so that a reactive map hands out the entry that its readers follow.
  const stream = textMap.get(transType)![side]
  stream.beginTime = result.beginTime ?? result.startMs ?? stream.beginTime
  if (!result.sentenceEnd) {
    stream.temp = result.text
    return
  }
  const finalLength = result.finalIndex === undefined ? result.text.length : Math.floor(result.finalIndex) + 1
  stream.text += result.text.slice(0, finalLength)
  stream.temp = result.text.slice(finalLength)
}

/** Speech in one pair ends the unfinished tails of all others. */
export function clearStaleTails(textMap: TextMap, transType: string, beginTime: number | undefined): void {
  if (!beginTime) return
  for (const [pair, { source, target }] of textMap) {
    if (pair === transType) continue
    source.temp = ''
    target.temp = ''
  }
}
