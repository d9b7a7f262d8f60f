import { Marked } from 'marked'
import { type MarkupList, sanitizeHtml } from './sanitize'

// No form control passes the sanitiser, and a list of tasks must still say which are done.
const parser = new Marked({ renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') } })

/** Markdown as HTML that is safe to insert. */
export const renderMarkdown = (markdown: string, list: MarkupList): string =>
  sanitizeHtml(parser.parse(markdown, { async: false }), list)
