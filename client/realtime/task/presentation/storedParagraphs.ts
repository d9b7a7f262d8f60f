/** Turns the paragraphs of a stored task back into records of the live transcript. */
import { fieldsOf, textOf } from '@shared/util/record'
import { langMatches } from '../../catalogue/languageCodes'
import type { SentenceRecord, SentenceRef, SentenceSide } from '../../results/records'
import type { TaskId } from '../types'

const RESUME_HISTORY_PARAGRAPH_LIMIT = 300
const TRANSLATIONS_PER_PARAGRAPH = 10

interface TaskParagraph {
  transTaskId?: TaskId
  order: number | null
  startTime: number
  endTime: number
  speaker?: string
  sourceText: string
  targetText: string
  sourceLang: string
  targetLang: string
  refs: SentenceRef[]
}

const timeOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

function parseRefs(value: unknown): SentenceRef[] {
  if (!Array.isArray(value)) return []
  return value
    .map(fieldsOf)
    .flatMap(({ sentenceId, segmentIndex }) =>
      Number.isInteger(sentenceId) && Number.isInteger(segmentIndex)
        ? [{ sentenceId: sentenceId as number, segmentIndex: segmentIndex as number }]
        : [],
    )
}

function parseParagraph(value: unknown): TaskParagraph {
  const fields = fieldsOf(value)
  const startTime = timeOf(fields.startTime)
  return {
    transTaskId: typeof fields.transTaskId === 'number' ? fields.transTaskId : textOf(fields.transTaskId),
    order: Number.isInteger(fields.paragraphOrder) ? (fields.paragraphOrder as number) : null,
    startTime,
    endTime: Math.max(startTime, timeOf(fields.endTime)),
    speaker: textOf(textOf(fields.speakerId)?.trim()),
    sourceText: textOf(fields.sourceText) ?? '',
    targetText: textOf(fields.targetText) ?? '',
    sourceLang: textOf(fields.sourceLang) ?? '',
    targetLang: textOf(fields.targetLang) ?? '',
    refs: parseRefs(fields.sentenceRefs),
  }
}

const parseList = (value: unknown, limit: number, keep: (paragraph: TaskParagraph) => boolean) =>
  (Array.isArray(value) ? value : []).map(parseParagraph).filter(keep).slice(-limit)

/** The candidate that fits the languages of the paragraph; its own pair where none does. */
function choosePair(paragraph: TaskParagraph, candidates: readonly string[]): string | undefined {
  const { sourceLang, targetLang } = paragraph
  const own = sourceLang && targetLang ? `${sourceLang}-${targetLang}`.toLowerCase() : undefined
  if (own && candidates.includes(own)) return own
  const fitting = candidates.find((pair) => {
    const [source = '', target = ''] = pair.split('-')
    return (source === 'auto' || langMatches(source, sourceLang)) && langMatches(target, targetLang)
  })
  return fitting ?? own ?? candidates[0]
}

function isSameParagraph(one: TaskParagraph, other: TaskParagraph): boolean {
  if (one.order !== null && other.order !== null) return one.order === other.order
  const shares = one.refs.some((ref) =>
    other.refs.some(
      (known) => known.sentenceId === ref.sentenceId && known.segmentIndex === ref.segmentIndex,
    ),
  )
  return shares || (one.startTime === other.startTime && one.endTime === other.endTime)
}

export interface RestoreOptions {
  taskId: TaskId
  /** In a presentation every paragraph shows this pair. */
  fixedPair: string | null
  candidates: readonly string[]
}

function toRecord(
  paragraph: TaskParagraph,
  index: number,
  translations: readonly TaskParagraph[],
  options: RestoreOptions,
): SentenceRecord | null {
  const transType = options.fixedPair ?? choosePair(paragraph, options.candidates)
  if (!transType) return null
  const { startTime, endTime, speaker, refs } = paragraph
  const side = (text: string, lang: string): SentenceSide => ({
    text,
    lang,
    sentenceEnd: true,
    startTime,
    endTime,
    ...(speaker && { speaker }),
  })
  const targets: Record<string, SentenceSide> = {}
  const shown = [paragraph, ...translations.filter((other) => isSameParagraph(paragraph, other))]
  for (const { targetLang, targetText } of shown) {
    if (targetLang && targetText) targets[targetLang.toLowerCase()] = side(targetText, targetLang)
  }
  const [first] = refs
  return {
    key: `resume-history-${paragraph.transTaskId ?? options.taskId}-${startTime}-${endTime}-${index}`,
    ...(first && { sentenceId: first.sentenceId, sentenceRefs: refs }),
    segmentIndex: first?.segmentIndex ?? 0,
    transType,
    startTime,
    endTime,
    ...(speaker && { speaker }),
    source: side(paragraph.sourceText, paragraph.sourceLang),
    target: side(paragraph.targetText, paragraph.targetLang),
    ...(Object.keys(targets).length > 0 && { targets }),
  }
}

/** The end of a stored transcript, at most 300 paragraphs of it. */
export function restoreRecords(
  stored: { paragraphList?: unknown; multiTargetParagraphList?: unknown },
  options: RestoreOptions,
): SentenceRecord[] {
  const hasText = (paragraph: TaskParagraph) => Boolean(paragraph.sourceText || paragraph.targetText)
  const paragraphs = parseList(stored.paragraphList, RESUME_HISTORY_PARAGRAPH_LIMIT, hasText)
  const translations = parseList(
    stored.multiTargetParagraphList,
    RESUME_HISTORY_PARAGRAPH_LIMIT * TRANSLATIONS_PER_PARAGRAPH,
    () => true,
  )
  return paragraphs.flatMap((paragraph, index) => toRecord(paragraph, index, translations, options) ?? [])
}

const contentOf = (record: SentenceRecord): string =>
  [
    record.transType,
    record.startTime,
    record.endTime,
    record.speaker ?? record.source?.speaker ?? '',
    record.source?.text ?? '',
    record.target?.text ?? '',
  ].join('|')

/** Live records stay; of the history comes what they don't say already. */
export function mergeHistory(
  live: readonly SentenceRecord[],
  history: readonly SentenceRecord[],
): SentenceRecord[] {
  const merged = [...live]
  if (history.length === 0) return merged
  const keys = new Set(live.map((record) => record.key))
  const contents = new Set(live.map(contentOf))
  for (const record of history) {
    const content = contentOf(record)
    if (keys.has(record.key) || contents.has(content)) continue
    keys.add(record.key)
    contents.add(content)
    merged.push(record)
  }
  return merged.sort((a, b) => a.startTime - b.startTime || a.endTime - b.endTime)
}
