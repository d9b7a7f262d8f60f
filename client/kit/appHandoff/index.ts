/** From a page in the browser to the same place in the phone app: the links, and the banner that offers one. */
import { loadLater } from '../loadLater'

export { registerBrowserAppHandoffHandler, runBrowserAppHandoffHandlers } from './handlers'
export { type AppHandoffTarget, buildAppHandoffUrl, parseAppHandoffUrl } from './links'

export const BrowserOpenAppBanner = loadLater(() => import('./BrowserOpenAppBanner.vue'))
