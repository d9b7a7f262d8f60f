/** Which sentence the speech players are speaking, and which players serve a panel. */
import { langMatches } from '../catalogue/languageCodes'
import type { SegmentationMode } from './records'

/**
 * Outside 'pair' mode neither the channel flag nor panelIndex counts: a panel with index 1 in
 * 'one_way' still gets [0].
 */
export function getTtsPanelIndexesForMode(panel: {
  readonly mode: SegmentationMode
  readonly isSingleChannel: boolean
  readonly panelIndex: number
}): number[] {
  if (panel.mode !== 'pair') return [0]
  return panel.isSingleChannel ? [0, 1] : [panel.panelIndex]
}

export interface PlayingSentenceQuestion {
  readonly mode: SegmentationMode
  readonly sentenceKey: string
  readonly displayTransType: string
  readonly displayTargetLang?: string | null
  readonly activeTargetLang?: string | null
  readonly playingSentenceKeys: readonly string[]
  readonly playingTransType?: string | null
}

/**
 * 'en-zh' gives 'zh'. The limit of 2 drops anything after a second hyphen, and null or a pair
 * without a hyphen gives ''.
 */
const targetPart = (pair: string | null | undefined): string => pair?.split('-', 2)[1] ?? ''

export function isSentencePlaying(question: PlayingSentenceQuestion): boolean {
  if (!question.playingSentenceKeys.includes(question.sentenceKey)) return false
  const playing = question.playingTransType?.trim().toLowerCase() ?? ''
  // Pairs are compared whole, so 'en-zh' playing doesn't light up the same key shown as 'zh-en'.
  if (question.mode === 'pair') return playing === question.displayTransType.trim().toLowerCase()
  const target = targetPart(playing)
  // Only the target side counts here. In 'multi_target' the playing language must also match the
  // active one, since one sentence key can have several translations.
  return (
    langMatches(question.displayTargetLang || targetPart(question.displayTransType), target) &&
    (question.mode === 'one_way' || langMatches(target, question.activeTargetLang))
  )
}

/** The whole sentence is highlighted when its spoken part can't be told. */
export function needsCoarsePlaybackHighlight(
  playing: boolean,
  playbackPosition: unknown,
  rangeCount: number,
): boolean {
  // Loose equality covers null and undefined alike, while position 0 counts as known.
  return playing && (playbackPosition == null || rangeCount === 0)
}
