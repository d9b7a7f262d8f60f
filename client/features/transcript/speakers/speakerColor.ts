import { DEFAULT_SPEAKER_COLORS } from '@/realtime/speakers'

const BLACK: ReadonlySet<string> = new Set(['#000', '#000000', 'black'])

/** Black speakers take the colour of text, which can be read in both themes. */
export function toDisplaySpeakerColor(color: string): string {
  return BLACK.has(color.toLowerCase()) ? `var(--rv-text, ${color})` : color
}

/** What a speaker can be drawn in. The first ten are given out by themselves. */
export const SPEAKER_COLOR_PALETTE: readonly string[] = [
  ...DEFAULT_SPEAKER_COLORS,
  '#95a5a6',
  '#ffcdd2',
  '#b8d4e3',
  '#d7bde2',
  '#a8e6cf',
  '#bdc3c7',
  '#ffebee',
  '#e3f2fd',
  '#f3e5f5',
  '#e8f5e9',
]
