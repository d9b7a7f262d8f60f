/** The Google tag: only for consenting users of the `global` region, on the production web host. */
import { VENDOR_SCRIPTS } from '@shared/vendorScripts'
import { loadVendorScript } from '../diagnostics/monitoring/vendorScript'
import { quietly } from '../diagnostics/quietly'
import { reportableText } from '../diagnostics/values'
import { isDesktop } from '../platform/desktop'
import { hasPrivacyConsent, PRIVACY_CONSENT_EVENT } from '../platform/marks'
import { getCurrentRegion } from '../region/region'
import type { AnalyticsProperties } from './events'
import { localMarker } from './markers'
import { readPlatform } from './properties'
import { googleTagAccount } from './settings'

declare global {
  interface Window {
    dataLayer?: unknown[]
    gtag?: (...command: unknown[]) => void
  }
}

/**
 * Asked at the installation and again before every event, so an event stays unsent once one of the
 * conditions no longer holds.
 */
function isTagAllowed(): boolean {
  const { measurementId, webHost } = googleTagAccount()
  const here = getCurrentRegion() === 'global' && location.host === webHost
  return measurementId !== '' && here && hasPrivacyConsent()
}

function installTag(): void {
  // `window.gtag` doubles as the sign that the tag is installed; a second call would otherwise
  // configure it twice.
  if (!isTagAllowed() || window.gtag) return
  const { measurementId, adsId } = googleTagAccount()
  const layer = (window.dataLayer ??= [])
  window.gtag = function gtag() {
    // The tag reads argument lists; it takes plain arrays for something else.
    layer.push(arguments)
  }
  // These commands wait in the data layer until the script arrives, so 'js' and the configurations
  // stand in it before any event.
  window.gtag('js', new Date())
  // The tag takes both addresses by itself otherwise, with the codes that they may hold.
  const page = {
    page_location: reportableText(location.href),
    page_referrer: reportableText(document.referrer),
  }
  // `filter(Boolean)` drops an ads id that is empty; the measurement id can't be, as
  // `isTagAllowed` has checked it.
  for (const id of [measurementId, adsId].filter(Boolean)) window.gtag('config', id, page)
  loadVendorScript(`${VENDOR_SCRIPTS.googleTag}?id=${encodeURIComponent(measurementId)}`).catch(
    (error: unknown) => console.debug('[GoogleTag] The tag did not arrive:', error),
  )
}

export function initGoogleTag(): void {
  // Without consent the installation waits for the consent event, and `installTag` then checks
  // region, host and consent afresh.
  if (hasPrivacyConsent()) quietly(installTag, undefined)
  else window.addEventListener(PRIVACY_CONSENT_EVENT, () => quietly(installTag, undefined), { once: true })
}

const sentKeys = new Set<string>()

export async function sendGa4EventOnce(
  key: string,
  name: string,
  parameters: AnalyticsProperties = {},
): Promise<void> {
  try {
    if (!isTagAllowed() || !window.gtag) return
    const { measurementId } = googleTagAccount()
    const fullKey = `ga4:${measurementId}:${key}`
    const marker = localMarker(fullKey)
    // The set covers this page load, the marker also covers reloads.
    if (sentKeys.has(fullKey) || marker.isSet()) return
    // Noted before the wait below, so that a second call with the same key stops here while the
    // platform is still being read. The stored marker follows after the event was handed over; if
    // something fails in between, this page doesn't try again, but a later one may.
    sentKeys.add(fullKey)
    const platform = (await readPlatform()) || 'unknown'
    // The fields after the spread win over parameters of the same name.
    window.gtag('event', name, { ...parameters, platform, is_desktop: isDesktop(), send_to: measurementId })
    marker.set()
  } catch (error) {
    console.debug('[GoogleTag] An event was lost:', error)
  }
}
