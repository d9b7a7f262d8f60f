/** A call's line as the transcript's list takes it: a paragraph of one sentence. */
import type { TranscriptParagraph } from '@/realtime/results'
import type { CallGap } from '../runtime/gaps'
import type { CallTranscriptLine } from '../runtime/lines'

export type CallRow = CallTranscriptLine | CallGap

export interface CallParagraph extends TranscriptParagraph {
  readonly line: CallRow
}

/** A line that hasn't changed stays the same paragraph, which is not drawn again. */
const known = new WeakMap<CallRow, CallParagraph>()

export function toParagraph(line: CallRow): CallParagraph {
  const before = known.get(line)
  if (before) return before
  const { key, atMs } = line
  const time = { startTime: atMs, endTime: atMs }
  const sentence = { key, segmentIndex: 0, transType: '', ...time, source: null, target: null }
  const paragraph = { id: key, ...time, sentences: [sentence], totalSourceLength: 0, line }
  known.set(line, paragraph)
  return paragraph
}
