const BLACK: ReadonlySet<string> = new Set(['#000', '#000000', 'black'])

/** Black speakers take the colour of text, which can be read in both themes. */
export function toDisplaySpeakerColor(color: string): string {
  return BLACK.has(color.toLowerCase()) ? `var(--rv-text, ${color})` : color
}
