/*
 * Registers the usage history page under the path `usage`, its component imported on demand.
 */
import { addPage, RouteName } from '@/core/routes'

export function installUsage(): void {
  addPage({ name: RouteName.USAGE, path: 'usage', load: () => import('./history/UsageHistoryPage.vue') })
}
