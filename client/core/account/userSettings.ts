/** The few settings that the service keeps for a user. */
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { getUserSettings, saveUserSettings, type UserSettings } from '@shared/service/account'
import { createLatest } from '@shared/util/latest'
import { useAuthStore } from './authStore'
import { callService } from '../http/callService'

/** The sign-in has to settle before its first requests go out. */
const LOAD_DELAY_MS = 100

export const userSettingsApi = {
  getUserSettings: () => callService(getUserSettings),
  saveUserSettings: (settings: UserSettings) => callService(saveUserSettings, { body: settings }),
}

export const useUserSettingsStore = defineStore('userSettings', () => {
  const auth = useAuthStore()
  const aiRecordTitlesEnabled = ref(true)
  /** A load has ended, or a save succeeded. */
  const settingsLoaded = ref(false)
  const settingsSaving = ref(false)
  const signIn = createLatest()
  /** A reset, a load or a save makes an answer under way outdated. */
  const latest = createLatest()

  function resetUserSettings(): void {
    latest.cancel()
    signIn.cancel()
    settingsSaving.value = false
    aiRecordTitlesEnabled.value = true
    settingsLoaded.value = false
  }

  async function initUserSettingsFromServer(): Promise<void> {
    if (!auth.isAuthenticated) return
    const isCurrent = latest.begin()
    try {
      const settings = await userSettingsApi.getUserSettings()
      if (isCurrent()) aiRecordTitlesEnabled.value = settings.aiRecordTitlesEnabled !== false
    } catch (error) {
      console.warn('[UserSettings] the settings could not be loaded:', error)
    }
    if (isCurrent()) settingsLoaded.value = true
  }

  /** Answers whether the service has what the store holds. */
  async function saveUserSettingsToServer(): Promise<boolean> {
    if (!auth.isAuthenticated) return false
    const isCurrent = latest.begin()
    try {
      await userSettingsApi.saveUserSettings({ aiRecordTitlesEnabled: aiRecordTitlesEnabled.value })
      if (isCurrent()) settingsLoaded.value = true
      return true
    } catch (error) {
      console.error('[UserSettings] the settings could not be saved:', error)
      return false
    }
  }

  /** Shows the value at once. False when it was not saved, and the former one is back. */
  async function setAiRecordTitles(isOn: boolean): Promise<boolean> {
    const isSameAccount = signIn.hold()
    const former = aiRecordTitlesEnabled.value
    aiRecordTitlesEnabled.value = isOn
    settingsSaving.value = true
    const isSaved = await saveUserSettingsToServer()
    if (!isSameAccount()) return true
    settingsSaving.value = false
    if (!isSaved) aiRecordTitlesEnabled.value = former
    return isSaved
  }

  watch(
    () => auth.identityKey,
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
    settingsSaving,
    setAiRecordTitles,
    initUserSettingsFromServer,
    saveUserSettingsToServer,
    resetUserSettings,
  }
})
