/**
 * What the main window shows while the client can't be loaded. Nothing can be fetched then, so the page is
 * all in its address. It has no origin, and so no shell call is open to it.
 */
import { textsFor } from './texts'

/** The window has no title bar of its own, so the page is what drags it. */
const STYLE = `
:root { color-scheme: light dark; color: light-dark(#181818, #f2f2f2); background: light-dark(#fff, #212121) }
body { margin: 0; font: 14px/20px system-ui, sans-serif; user-select: none; -webkit-app-region: drag }
main { display: grid; place-content: center; justify-items: center; gap: 12px; height: 100vh; text-align: center }
h1 { margin: 0; font-size: 20px; font-weight: 500; line-height: 28px }
p { max-width: 420px; margin: 0 24px; text-wrap: balance; color: light-dark(#4d4d4d, #cfcfcf) }
a { margin-top: 12px; padding: 10px 20px; border-radius: 8px; font-weight: 500; text-decoration: none;
  color: light-dark(#fff, #181818); background: light-dark(#181818, #f2f2f2); outline-offset: 2px;
  -webkit-app-region: no-drag }
a:hover { opacity: 0.85 }`

const PREFIX = 'data:text/html;charset=utf-8,'

export const isUnreachablePage = (address: string): boolean => address.startsWith(PREFIX)

export function unreachablePage(clientAddress: string, locale: string): string {
  const { lang, unreachable } = textsFor(locale)
  const { title, hint, retry } = unreachable
  const link = clientAddress.replaceAll('&', '&amp;').replaceAll('"', '&quot;')
  const page = `<!doctype html><html lang="${lang}"><title>${title}</title><style>${STYLE}</style>
<main><h1>${title}</h1><p>${hint}</p><a href="${link}" draggable="false">${retry}</a></main>
<script>addEventListener('online', () => document.querySelector('a').click())</script>`
  return PREFIX + encodeURIComponent(page)
}
