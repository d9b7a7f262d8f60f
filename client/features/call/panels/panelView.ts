/** How the panels of a call are set, and which lines that leaves to show. Nothing of it is stored. */
import type { TextDisplayMode } from '@/core/config'
import { type CallTranscriptLine, hasVisibleText } from '../runtime/lines'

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

/** Minutes and seconds; the minutes go on beyond the hour. */
export function formatMinutes(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
