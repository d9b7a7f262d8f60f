/*
 * Builds the list of AI switches from the stores that own the settings. It keeps no state of its
 * own: each change goes to a store, and the computed list follows once that store's values change.
 * On setup it also starts loading what the memory and keyword switches need.
 */
import { computed, type ComputedRef, watch } from 'vue'
import type { IconName } from '@/kit'
import { toast } from '@/kit/toast'
import { useAuthStore, useUserSettingsStore } from '@/core/account'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useAiConfigStore, usePersonalizationStore } from '@/features/assistant'
import { type MessageKey, t } from '@/locales'

export interface AiSwitch {
  id: 'keywords' | 'memory' | 'context' | 'titles' | 'records'
  label: MessageKey
  icon: IconName
  /**
   * Taken from the owning store, so a change that fails there leaves the switch showing the stored
   * value.
   */
  isOn: boolean
  disabled?: boolean
  loading?: boolean
  /** Why it can't be changed. */
  hint?: MessageKey | undefined
  /**
   * The result is open because the owners differ; failures are handled behind this call, not
   * through its return value.
   */
  change(isOn: boolean): unknown
}

/** Five switches with four owners: three records of the service, and this device's settings. */
export function useAiSwitches(): ComputedRef<AiSwitch[]> {
  const auth = useAuthStore()
  const aiConfig = useAiConfigStore()
  const memory = usePersonalizationStore()
  const userSettings = useUserSettingsStore()
  const userConfig = useUserConfigStore()

  if (!memory.view) void memory.refresh()
  // Waits for a user id, as the configuration is loaded from the server for a signed-in user. It
  // runs at once for somebody already signed in, and skips the request when the values are loaded.
  watch(
    () => auth.user?.id,
    (id) => id != null && !aiConfig.keywordLearningLoaded && void aiConfig.initAiConfigFromServer(),
    { immediate: true },
  )

  // This store reports a failure by throwing, so it is caught here and shown as a toast.
  async function setKeywordLearning(isOn: boolean): Promise<void> {
    try {
      await aiConfig.setKeywordLearning(isOn)
    } catch (error) {
      console.warn('[UserSettings] keyword learning was not changed:', error)
      toast.error(t('common.error'))
    }
  }

  // Here a failure shows as a falsy result instead, so there is a check where the keyword switch
  // has a catch.
  async function setTitles(isOn: boolean): Promise<void> {
    if (!(await userSettings.setAiRecordTitles(isOn))) toast.error(t('common.error'))
  }

  return computed(() => {
    // Locks both memory switches until the view is loaded and while a change is pending. Once
    // unlocked, they still differ when pauseKeepsHistory is false: the memory switch stays
    // disabled and shows its hint, while the context switch can be changed as long as memory is
    // enabled.
    const isMemoryLocked = memory.pending || !memory.view
    return [
      {
        id: 'keywords',
        label: 'settingsAI.keywords',
        icon: 'assistant',
        isOn: aiConfig.keywordLearningEnabled,
        loading: !aiConfig.keywordLearningLoaded || aiConfig.keywordLearningSaving,
        change: setKeywordLearning,
      },
      {
        id: 'memory',
        label: 'settingsAI.memory',
        icon: 'person',
        isOn: memory.view !== null && memory.enabled,
        disabled: isMemoryLocked || !memory.pauseKeepsHistory,
        loading: memory.primaryPending || memory.loading,
        hint: memory.pauseKeepsHistory ? undefined : 'settingsAI.memoryUnavailable',
        change: memory.setGenerationEnabled,
      },
      {
        id: 'context',
        label: 'settingsAI.context',
        icon: 'translate',
        isOn: memory.includeInContext,
        disabled: isMemoryLocked || (!memory.pauseKeepsHistory && !memory.enabled),
        loading: memory.contextPending || memory.loading,
        change: memory.setIncludeInContext,
      },
      {
        id: 'titles',
        label: 'settingsAI.titles',
        icon: 'edit',
        isOn: userSettings.aiRecordTitlesEnabled,
        loading: !userSettings.settingsLoaded || userSettings.settingsSaving,
        change: setTitles,
      },
      {
        id: 'records',
        label: 'settingsAI.autoOpenRecords',
        icon: 'record',
        isOn: userConfig.config.global.autoOpenRecordsAfterTask,
        change: userConfig.setAutoOpenRecordsAfterTask,
      },
    ]
  })
}
