/** The settings panel: the account, and what the user sets for this device. */
import { useUiStore } from '@/core/account'
import { addGlobalDialog } from '@/features/home'

/** Lets the home screen open the panel. Call it once at start-up; the panel itself loads when it is asked for. */
export function installSettings(): void {
  addGlobalDialog(
    'settings',
    () => useUiStore().showUserProfileModal,
    () => import('./SettingsDialog.vue'),
  )
}
