import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'

export function installSettings(): void {
  addGlobalDialog({
    name: 'settings',
    pages: [RouteName.HOME],
    isWanted: () => useUiStore().showUserProfileModal,
    load: () => import('./SettingsDialog.vue'),
  })
}
