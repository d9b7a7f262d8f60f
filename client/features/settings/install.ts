import { ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { deferSetup } from '@/core/deferredSetup'
import { RouteName } from '@/core/routes'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { installUsage } from './usage/install'

export function installSettings(): void {
  const isFirstScreenDone = ref(false)
  installUsage()
  addGlobalDialog({
    name: 'settings',
    pages: [RouteName.HOME],
    // Fetched before the click, so that it opens at once.
    isWanted: () => isFirstScreenDone.value && useAuthStore().isAuthenticated,
    flags: ['showUserProfileModal', 'shouldOpenUsagePanel'],
    load: () => import('./SettingsDialog.vue'),
  })
  addGlobalDialog({
    name: 'deleteAccount',
    pages: [RouteName.HOME],
    flags: ['showDeleteAccountModal'],
    load: () => import('./deletion/DeleteAccountDialog.vue'),
  })
  deferSetup('settings', async () => {
    await import('./connect').then(({ connectSettings }) => connectSettings())
    isFirstScreenDone.value = true
  })
}
