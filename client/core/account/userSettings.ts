/** The few settings that the service keeps for a user. */
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { useAuthStore } from './authStore'
import { credentialIdentityKey } from '@/core/credentials'
import { request } from '@/core/http'

export interface UserSettings {
  /** The service names new records; only `false` turns it off. */
  aiRecordTitlesEnabled?: boolean
}

/** The sign-in has to settle before its first requests go out. */
const LOAD_DELAY_MS = 100

export const userSettingsApi = {
  getUserSettings: (): Promise<UserSettings> => request.get('/user/settings'),
  saveUserSettings: (settings: UserSettings): Promise<unknown> => request.post('/user/settings', settings),
}

export const useUserSettingsStore = defineStore('userSettings', () => {
  const auth = useAuthStore()
  const aiRecordTitlesEnabled = ref(true)
  /** A load has ended, or a save succeeded. */
  const settingsLoaded = ref(false)
  /** Raised by everything that makes an answer under way outdated. */
  let generation = 0

  function resetUserSettings(): void {
    generation += 1
    aiRecordTitlesEnabled.value = true
    settingsLoaded.value = false
  }

  async function initUserSettingsFromServer(): Promise<void> {
    if (!auth.isAuthenticated) return
    generation += 1
    const asked = generation
    try {
      const settings = await userSettingsApi.getUserSettings()
      if (asked === generation) aiRecordTitlesEnabled.value = settings?.aiRecordTitlesEnabled !== false
    } catch (error) {
      console.warn('[UserSettings] the settings could not be loaded:', error)
    }
    if (asked === generation) settingsLoaded.value = true
  }

  /** Answers whether the service has what the store holds. */
  async function saveUserSettingsToServer(): Promise<boolean> {
    if (!auth.isAuthenticated) return false
    generation += 1
    const saved = generation
    try {
      await userSettingsApi.saveUserSettings({ aiRecordTitlesEnabled: aiRecordTitlesEnabled.value })
      if (saved === generation) settingsLoaded.value = true
      return true
    } catch (error) {
      console.error('[UserSettings] the settings could not be saved:', error)
      return false
    }
  }

  watch(
    () => credentialIdentityKey(auth.token),
    (_, __, onCleanup) => {
      resetUserSettings()
      if (!auth.isAuthenticated) return
      const timer = setTimeout(() => void initUserSettingsFromServer(), LOAD_DELAY_MS)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )

  return {
    aiRecordTitlesEnabled,
    settingsLoaded,
    initUserSettingsFromServer,
    saveUserSettingsToServer,
    resetUserSettings,
  }
})
