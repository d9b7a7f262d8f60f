/*
 * Registers the settings dialog and the account deletion dialog for the home page, and puts off
 * the rest of the setup. Both are tied to flags, and their code is imported only when their load
 * function is called.
 */
import { ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { deferSetup } from '@/core/deferredSetup'
import { RouteName } from '@/core/routes'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { fetchAhead } from '@/kit/fetchAhead'
import { installUsage } from './usage/install'

export function installSettings(): void {
  const isFetchedAhead = ref(false)
  installUsage()
  addGlobalDialog({
    name: 'settings',
    pages: [RouteName.HOME],
    // Fetched before the click, so that it opens at once.
    isWanted: () => isFetchedAhead.value && useAuthStore().isAuthenticated,
    flags: ['showUserProfileModal', 'shouldOpenUsagePanel'],
    load: () => import('./SettingsDialog.vue'),
  })
  addGlobalDialog({
    name: 'deleteAccount',
    pages: [RouteName.HOME],
    flags: ['showDeleteAccountModal'],
    load: () => import('./deletion/DeleteAccountDialog.vue'),
  })
  deferSetup('settings', () => import('./connect').then(({ connectSettings }) => connectSettings()))
  // Turns on the ref that isWanted reads above, so the settings dialog is wanted early only after
  // this callback has run and the user is signed in.
  fetchAhead(async () => void (isFetchedAhead.value = true))
}
