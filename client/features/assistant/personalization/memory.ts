/** The service tells the memory in one of three shapes: Markdown, sections with an overview, or lines. */
import type { PersonalizationView } from '../api/personalizationApi'

/**
 * A Markdown summary decides alone, so a blank one means no memory whatever else the view holds.
 * `text` counts just when `sections` is absent: sections whose items are all empty give false even
 * beside a text.
 */
type View = PersonalizationView | null | undefined

export const hasMarkdownSummary = (view: View): boolean => view?.summaryMarkdown !== undefined
export const hasSectionedSummary = (view: View): boolean =>
  !hasMarkdownSummary(view) && view?.sections !== undefined

export function hasMemory(view: View): boolean {
  if (hasMarkdownSummary(view)) return Boolean(view?.summaryMarkdown?.trim())
  return view?.sections?.some(({ items }) => items?.length) ?? Boolean(view?.text)
}

/**
 * Follows the order of the overview's ids. An id without an item yields an empty line, which the
 * caller filters out.
 */
function overviewItems({ sections = [], overview }: PersonalizationView): string[] {
  const contents = new Map(
    sections.flatMap(({ items = [] }) => items.map(({ id, content }) => [id, content])),
  )
  return (overview?.items ?? []).map((id) => contents.get(id) ?? '')
}

/**
 * A marker needs white space after it, so '•three' keeps its bullet.
 */
const textLines = (text = ''): string[] => text.split('\n').map((line) => line.replace(/^\s*[-*•]\s+/, ''))

export function personalizationOverviewLines(view: View): string[] {
  if (!view) return []
  const lines = hasSectionedSummary(view) ? overviewItems(view) : textLines(view.text)
  return lines.map((line) => line.trim()).filter(Boolean)
}
