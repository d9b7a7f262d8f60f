import {
  clampPipOpacity,
  DEFAULT_PIP_STATE,
  type MacPipState,
  type PipEntry,
  type TextRange,
} from '@shared/desktop/floatingWindow'
import { fieldsOf } from '@shared/util/record'

const FONT_SIZE = { smallest: 12, largest: 32 }

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)

/** A newer client may know words that this shell doesn't, so they pass. */
const textOr = <Text extends string>(value: unknown, fallback: Text): Text =>
  typeof value === 'string' && value ? (value as Text) : fallback

const isRange = (value: unknown): value is TextRange =>
  Array.isArray(value) && value.length === 2 && value.every(isFiniteNumber)

const rangesOf = (value: unknown): TextRange[] => (Array.isArray(value) ? value.filter(isRange) : [])

function normalizeEntry(given: unknown): PipEntry {
  const entry = fieldsOf(given)
  return {
    timestampText: textOr(entry.timestampText, ''),
    sourceText: textOr(entry.sourceText, ''),
    targetText: textOr(entry.targetText, ''),
    speakerId: textOr(entry.speakerId, ''),
    speakerName: textOr(entry.speakerName, ''),
    speakerColor: textOr(entry.speakerColor, ''),
    sourceInterim: rangesOf(entry.sourceInterim),
    targetInterim: rangesOf(entry.targetInterim),
  }
}

/** A whole state, whatever a page has sent. */
export function normalizePipState(given: unknown): MacPipState {
  const { mode, translationActive, taskStatus, textDisplayMode, fontSize, widgetOpacity, entries } =
    fieldsOf(given)
  const wantedSize = isFiniteNumber(fontSize) ? Math.round(fontSize) : FONT_SIZE.smallest
  return {
    mode: mode === 'viewer' ? 'viewer' : 'host',
    translationActive: Boolean(translationActive),
    taskStatus: textOr(taskStatus, DEFAULT_PIP_STATE.taskStatus),
    textDisplayMode: textOr(textDisplayMode, DEFAULT_PIP_STATE.textDisplayMode),
    fontSize: Math.min(FONT_SIZE.largest, Math.max(FONT_SIZE.smallest, wantedSize)),
    widgetOpacity: isFiniteNumber(widgetOpacity)
      ? clampPipOpacity(widgetOpacity)
      : DEFAULT_PIP_STATE.widgetOpacity,
    entries: Array.isArray(entries) ? entries.map(normalizeEntry) : [],
  }
}
