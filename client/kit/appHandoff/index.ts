/** From a page in the browser to the same place in the phone app: the links, and the banner that offers one. */
import { loadLater } from '../loadLater'

export { registerBrowserAppHandoffHandler } from './handlers'
export { type AppHandoffTarget, parseAppHandoffUrl } from './links'

export const BrowserOpenAppBanner = loadLater(() => import('./BrowserOpenAppBanner.vue'))
