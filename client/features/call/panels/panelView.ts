/** How the panels of a call are set, and which lines that leaves to show. Nothing of it is stored. */
import type { TextDisplayMode } from '@/core/deviceSettings'
import type { CallGap } from '../runtime/gaps'
import { type CallTranscriptLine, hasVisibleText } from '../runtime/lines'
import type { CallRow } from './callParagraph'

export interface PanelView {
  mode: TextDisplayMode
  /** In the list of font sizes. */
  fontStep: number
}

export const createPanelView = (): PanelView => ({ mode: 'mixed', fontStep: 2 })

/** A split needs two panels. The choice is kept, and comes back with them. */
export const effectiveMode = ({ mode }: PanelView, isSingle: boolean): TextDisplayMode =>
  isSingle && mode === 'split' ? 'mixed' : mode

export const showsSource = (line: CallTranscriptLine, mode: TextDisplayMode): boolean =>
  mode !== 'translation-only' && hasVisibleText(line.source)

export const showsTranslation = (line: CallTranscriptLine, mode: TextDisplayMode): boolean =>
  mode !== 'original-only' && hasVisibleText(line.translation)

export const filterCallLinesForMode = (lines: readonly CallTranscriptLine[], mode: TextDisplayMode) =>
  lines.filter((line) => showsSource(line, mode) || showsTranslation(line, mode))

/** What was missed belongs to both speakers. A gap goes with the oldest lines, which leave a long call. */
export function addGaps(
  shown: readonly CallTranscriptLine[],
  gaps: readonly CallGap[],
  oldest: CallTranscriptLine | undefined,
): readonly CallRow[] {
  const kept = gaps.filter(({ order }) => !oldest || order > oldest.order - 1)
  return kept.length === 0 ? shown : [...shown, ...kept].toSorted((a, b) => a.order - b.order)
}

/**
 * The newest line while it is being spoken. Both sides may speak at once, and what one of them began before
 * the line was lost is never finished.
 */
export const findHeardLine = (lines: readonly CallTranscriptLine[]): CallTranscriptLine | undefined =>
  (['me', 'peer'] as const)
    .flatMap((speaker) => lines.findLast((line) => line.speaker === speaker) ?? [])
    .filter((line) => !line.final)
    .toSorted((a, b) => a.order - b.order)
    .at(-1)

/**
 * By line. A line knows only when it arrived, and many arrive together once a connection is back: a time that
 * the line above has too would say nothing.
 */
export function getShownTimes(lines: readonly CallTranscriptLine[]): ReadonlyMap<string, string> {
  const times = lines.map(({ atMs }) => formatMinutes(atMs / 1000))
  return new Map(lines.map(({ key }, at) => [key, times[at] === times[at - 1] ? '' : times[at]!]))
}

/** Minutes and seconds; the minutes go on beyond the hour. */
export function formatMinutes(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
