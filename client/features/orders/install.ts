/*
 * Registers the order history page, whose component is given as a dynamic import.
 */
import { addPage, RouteName } from '@/core/routes'

export function installOrders(): void {
  addPage({ name: RouteName.ORDER, path: 'order', load: () => import('./history/OrderHistoryPage.vue') })
}
