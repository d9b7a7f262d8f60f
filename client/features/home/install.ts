import { addPage, RouteName } from '@/core/routes'

export function installHome(): void {
  addPage({ name: RouteName.HOME, path: '', load: () => import('./HomePage.vue') })
}
