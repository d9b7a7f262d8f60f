/*
 * Asks the service for the active notices by platform, version code and ids to leave out; an empty
 * id list joins to an empty text and becomes undefined.
 */
import { callService } from '@/core/http'
import { getActiveNotices } from '@shared/service/product'

interface ActiveNoticesQuery {
  platform?: string
  versionCode?: number
  excludeIds?: readonly number[]
}

export const toNotificationPlatform = (platform: string | null): string => (platform || 'web').toUpperCase()

export const notificationApi = {
  fetchActive: ({ platform, versionCode, excludeIds }: ActiveNoticesQuery) =>
    callService(
      getActiveNotices,
      { query: { platform, versionCode, excludeIds: excludeIds?.join(',') || undefined } },
      { showError: false },
    ),
}
