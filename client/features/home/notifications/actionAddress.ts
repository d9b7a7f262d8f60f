/** The address behind a notice's button comes from outside, so only links are followed. */
import { isDesktop } from '@/core/platform'
import { openUrlInOtherBrowser } from '@/core/versions'
import { APP_LINK_SCHEME } from '@shared/appLink'
import { hasScheme } from '@shared/util/url'

const isWebLink = (address: string): boolean => hasScheme(address, ['http:', 'https:', 'mailto:'])

/** The phone apps answer these; the desktop shell neither answers nor opens them. */
const isAppLink = (address: string): boolean => !isDesktop() && hasScheme(address, [APP_LINK_SCHEME])

export const canOpenAction = (address: string): boolean => isWebLink(address) || isAppLink(address)

export async function openAction(address: string): Promise<void> {
  if (isWebLink(address)) await openUrlInOtherBrowser(address)
  else if (isAppLink(address)) window.open(address, '_blank', 'noopener')
}
