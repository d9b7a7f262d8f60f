import { renderMarkdown } from '@/kit/markup'

/** Headings, paragraphs and emphasis, without any attribute. */
export const renderPersonalizationSummary = (markdown: string): string => renderMarkdown(markdown, 'narrow')

/** The paragraph right under a heading that opens a rendered summary. Other summaries have none. */
export function leadParagraph(html: string): string {
  const { childNodes } = new DOMParser().parseFromString(html, 'text/html').body
  const [first, second] = Array.from(childNodes).filter((node) => node.textContent?.trim())
  return first?.nodeName === 'H2' && second instanceof HTMLParagraphElement ? second.outerHTML : ''
}
