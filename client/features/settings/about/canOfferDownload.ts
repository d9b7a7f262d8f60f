import { isGooglePlayDistribution } from '@/kit'
import { useVersionStore } from '@/core/versions'

/** Google's and Microsoft's stores allow no link to downloads beside their own. */
export const canOfferDownload = (): boolean =>
  !isGooglePlayDistribution() && useVersionStore().distributionChannel !== 'microsoft_store'
