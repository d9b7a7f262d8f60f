/*
 * Builds the navigation groups of the settings panel and carries out the item that is chosen. The
 * groups are recomputed from the workspace, the platform and the layout, while `select` acts on
 * the chosen id. Most of the work is left to others: pages go to `showPage`, the rest to a
 * download, a rating request or a route.
 */
import { computed, type Ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { useAppRating } from '@/kit/rating'
import { openSettingsRoute, settingsRouteLocation } from '@/kit/settingsRoute'
import { useAccountContextStore } from '@/core/account'
import { recordExperiment } from '@/core/flags'
import { RouteName } from '@/core/routes'
import { recordingStorageBridge } from '@/features/records'
import { canOfferDownload } from '../about/canOfferDownload'
import { downloadApp } from '../openOutside'
import { buildNavigationGroups, type SettingsItemId, type SettingsPage } from './sections'

interface ItemOptions {
  isOpen: Readonly<Ref<boolean>>
  mobile: Readonly<Ref<boolean>>
  showPage(page: SettingsPage): void
}

/** What the navigation offers on this platform and in this workspace, and what each item does. */
export function useSettingsItems({ isOpen, mobile, showPage }: ItemOptions) {
  const router = useRouter()
  const account = useAccountContextStore()
  const { isSupportedAppRatingPlatform, requestRating } = useAppRating()

  const groups = computed(() =>
    buildNavigationGroups({
      isEnterprise: account.isEnterpriseContext,
      hasStorage: recordingStorageBridge() !== null,
      canDownload: canOfferDownload(),
      canRate: isSupportedAppRatingPlatform.value,
      mobile: mobile.value,
    }),
  )

  function select(id: SettingsItemId): void {
    // These three ids are not pages. Testing them first narrows `id` to what `showPage` accepts,
    // so another item without a page needs its own branch here.
    if (id === 'download') downloadApp()
    else if (id === 'rate') void requestRating()
    else if (id === 'records') void openSettingsRoute(router, settingsRouteLocation(RouteName.TRANS_TASK))
    else showPage(id)
  }

  // The watcher isn't immediate, so a panel that is already open at setup is not recorded until it
  // opens again.
  watch(isOpen, (open) => open && isSupportedAppRatingPlatform.value && recordExperiment('review_viewed'))

  return { groups, select }
}
