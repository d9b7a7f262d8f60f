/*
 * Loads the active notices, leaves out those that were dismissed on this device, and offers the
 * first of the sorted rest as the current one. Dismissing writes the device's record and shortens
 * the list, so the next notice moves up without a request. Loads run one at a time, and only a
 * success restarts the waiting times.
 */
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { useAuthStore } from '@/core/account'
import { useVersionStore } from '@/core/versions'
import type { AppNotification } from '@shared/service/product'
import {
  getDisplayOnceNotificationIds,
  isNotificationVisible,
  readDismissedNotifications,
  recordNotificationDismissal,
} from './dismissals'
import { notificationApi, toNotificationPlatform } from './notificationApi'

/**
 * An unforced load within a minute of the last success is skipped; refreshIfStale waits five
 * minutes and then forces one.
 */
const NOTIFICATION_RELOAD_GUARD_MS = 60_000
const NOTIFICATION_STALE_MS = 300_000

/**
 * With equal priorities the difference is 0, and the later createTime decides.
 */
const byImportance = (a: AppNotification, b: AppNotification): number =>
  b.priority - a.priority || b.createTime - a.createTime

/** The service's announcements that are still to be shown, the most important first. */
export const useNotificationStore = defineStore('notification', () => {
  const auth = useAuthStore()
  const version = useVersionStore()
  // A shallow ref notices only a new array, so changes must replace the list, not edit it.
  const notifications = shallowRef<AppNotification[]>([])
  let isLoading = false
  // The first load passes the guard, and the list counts as stale from the start.
  let lastLoadedAt = -Infinity

  async function fetchVisible(platform: string): Promise<AppNotification[]> {
    const active = await notificationApi.fetchActive({
      platform: toNotificationPlatform(platform),
      versionCode: version.appVersionCode ?? undefined,
      excludeIds: getDisplayOnceNotificationIds(readDismissedNotifications()),
    })
    // One may have been dismissed while the answer was on its way.
    const dismissals = readDismissedNotifications()
    const visible = active.filter((notice) => isNotificationVisible(notice, dismissals))
    visible.sort(byImportance)
    return visible
  }

  async function loadNotifications(force = false): Promise<void> {
    if (isLoading || (!force && Date.now() - lastLoadedAt < NOTIFICATION_RELOAD_GUARD_MS)) return
    if (!auth.isAuthenticated) return console.log('[notification] not loaded: nobody is signed in')
    if (!version.platform) return console.log('[notification] not loaded: the platform is not known yet')
    // Set before the first await, so a second call in the same moment already sees it.
    isLoading = true
    try {
      notifications.value = await fetchVisible(version.platform)
      // A failure skips this line and the assignment above, so the old list stays and the next
      // call may retry.
      lastLoadedAt = Date.now()
    } catch (error) {
      console.warn('[notification] the notices could not be loaded:', error)
    } finally {
      isLoading = false
    }
  }

  async function refreshIfStale(): Promise<void> {
    if (Date.now() - lastLoadedAt > NOTIFICATION_STALE_MS) await loadNotifications(true)
  }

  function dismiss(notice: AppNotification): void {
    recordNotificationDismissal(notice)
    notifications.value = notifications.value.filter(({ id }) => id !== notice.id)
  }

  return {
    notifications,
    currentNotification: computed(() => notifications.value[0] ?? null),
    loadNotifications,
    refreshIfStale,
    dismiss,
  }
})
