import { Marked, type Tokens } from 'marked'
import { type MarkupList, sanitizeHtml } from './sanitize'

const SIGNS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escape = (text: string): string => text.replace(/[&<>"]/g, (sign) => SIGNS[sign]!)
const asText = ({ text }: Tokens.HTML | Tokens.Tag | Tokens.Image): string => escape(text)

const parser = new Marked({
  renderer: {
    // No form control passes the sanitiser, and a list of tasks must still say which are done.
    checkbox: ({ checked }) => (checked ? '☑ ' : '☐ '),
    // Whoever writes about a tag means its name.
    html: asText,
    // Its address could carry away what the text is about.
    image: asText,
  },
})

function parse(markdown: string): string {
  try {
    return parser.parse(markdown, { async: false })
  } catch (error) {
    // Thousands of nested quotes or lists are more than the parser can follow.
    console.warn('[Markdown] shown as it is:', error instanceof Error ? error.message : typeof error)
    return `<pre>${escape(markdown)}</pre>`
  }
}

/** Markdown as HTML that is safe to insert. */
export const renderMarkdown = (markdown: string, list: MarkupList): string =>
  sanitizeHtml(parse(markdown), list)
