/** Older web views don't know the height unit that follows the browser's bars. */
export function withViewportUnitFallback(style: string): string {
  return globalThis.CSS?.supports?.('height: 1dvh') ? style : style.replace(/(\d)dvh\b/g, '$1vh')
}
