/** Loads what can be chosen and spoken, once when the store is created. What fails keeps its built-in answer. */
import { refreshRealtimeCatalog } from '../../catalogue/snapshot'
import { refreshProductTtsCatalog } from '../../speech/productCatalog'
import { fetchTtsProviderAvailability } from '../../speech/providerAvailability'
import { speechPort } from '../ports'

export async function loadFirstCatalogues(onLoaded: () => void): Promise<void> {
  await Promise.allSettled([
    refreshRealtimeCatalog(),
    speechPort.refreshSpeechShareTtsCatalog(true),
    refreshProductTtsCatalog(true),
    fetchTtsProviderAvailability(true),
  ])
  onLoaded()
}
