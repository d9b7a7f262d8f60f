/** The application's own address scheme. */
import { APP_LINK_SCHEME } from '@shared/appLink'

export const isAppLink = (url: URL): boolean => url.protocol === APP_LINK_SCHEME
export const isWidgetLink = (url: URL): boolean => isAppLink(url) && url.host === 'widget'
