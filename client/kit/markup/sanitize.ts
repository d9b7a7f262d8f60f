/** The only way by which markup from outside reaches the page. */
import DOMPurify, { type Config } from 'dompurify'

/** `narrow`: headings and emphasis, without attributes. `wide`: whole documents, with links and images. */
export type MarkupList = 'narrow' | 'wide'

const words = (text: string): string[] => text.split(' ')
const PLAIN_ATTRIBUTES = words('alt title width height colspan rowspan align start lang dir')

const LISTS: Record<MarkupList, Config> = {
  narrow: { ALLOWED_TAGS: words('h2 p strong em br'), ALLOWED_ATTR: [] },
  wide: {
    ALLOWED_TAGS: [
      ...words('h1 h2 h3 h4 h5 h6 p div blockquote pre hr br ul ol li dl dt dd'),
      ...words('a img span strong b em i u s del ins mark small sub sup code'),
      ...words('table caption thead tbody tfoot tr th td'),
    ],
    ALLOWED_ATTR: ['href', 'src', ...PLAIN_ATTRIBUTES],
    // Without this the rule for addresses would judge their values too.
    ADD_URI_SAFE_ATTR: PLAIN_ATTRIBUTES,
    ALLOWED_URI_REGEXP: /^(?:https?:\/\/|mailto:)/i,
  },
}

const purifier = DOMPurify()
purifier.addHook('afterSanitizeAttributes', (element) => {
  if (!element.hasAttribute('href')) return
  element.setAttribute('target', '_blank')
  element.setAttribute('rel', 'noopener noreferrer')
})

/** Elements outside the list go and leave their text; scripts and styles go whole. */
export const sanitizeHtml = (html: string, list: MarkupList): string =>
  purifier.sanitize(html, { ...LISTS[list], ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false })
