/*
 * Adds the guest's page, whose code is fetched when `load` runs.
 */
import { addPage, RouteName } from '@/core/routes'

export function installCall(): void {
  addPage({
    name: RouteName.CALL_LINK_GUEST,
    path: 'call/:callCode',
    load: () => import('./guest/page/GuestCallPage.vue'),
  })
}
