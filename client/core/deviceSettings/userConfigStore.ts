/*
 * Builds the Pinia store around one reactive config, seeded from the stored settings, the platform
 * and defaults that depend on the region. The same ref goes to saveChanges, to the setters here
 * and to the panel, speech and audio source factories, so they all work on one object. When
 * another window writes the storage key, the config is loaded afresh and its shared global
 * settings alone are handed to takeOver.
 */
import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { isMobile } from '../platform/browser'
import { getCurrentRegion } from '../region/region'
import { clampWidgetOpacity } from './allowedValues'
import { createAudioSource } from './audioSource'
import { getDefaultLanguagePairsConfig, splitPair } from './languagePairs'
import { loadUserConfig } from './loading'
import { buildModelPreferenceKey } from './modelPreferences'
import { createPanels } from './panels'
import { catalogPort } from './ports'
import { saveChanges } from './saving'
import { createSpeech } from './speech'
import { hasStoredConfig, readStoredConfig, STORAGE_KEY } from './storage'
import type { PipConfig, TranscriptFontMode, UserConfig } from './types'

/**
 * Keyed by region and kept at module level, so a later change in the catalog does not alter a
 * default already handed out on this page.
 */
const defaultModels = new Map<string, string>()

/** The model for the first default pair, decided once for each region. */
function getDefaultModelConfig(): string {
  const region = getCurrentRegion()
  // A pair that cannot be split leaves both languages empty, and the catalog is still asked for a
  // model.
  const [source = '', target = ''] = splitPair(getDefaultLanguagePairsConfig().channel0) ?? []
  const model =
    defaultModels.get(region) ??
    catalogPort.normalizeModelCode(catalogPort.getDefaultModelForPair(source, target, region))
  defaultModels.set(region, model)
  return model
}

function load(): UserConfig {
  const region = getCurrentRegion()
  return loadUserConfig(readStoredConfig(), {
    region,
    isMobile: isMobile(),
    pairs: getDefaultLanguagePairsConfig(),
    model: getDefaultModelConfig(),
    voiceCloneProvider: catalogPort.getDefaultVoiceCloneProvider(region),
  })
}

/** What holds for the whole client reaches every window. Languages, panels and sound stay each window's own. */
export const pickSharedSettings = ({
  showChinesePinyin,
  transcriptFontMode,
  autoOpenRecordsAfterTask,
}: UserConfig['global']) => ({ showChinesePinyin, transcriptFontMode, autoOpenRecordsAfterTask })

/** What the user has set on this device. It stays when people sign in and out. */
export const useUserConfigStore = defineStore('userConfig', () => {
  const config = ref(load())
  const takeOver = saveChanges(config)
  // Browsers fire this event in the other windows of the origin, not in the one that wrote, so a
  // window does not react to its own save.
  useEventListener('storage', ({ key }) => {
    if (key === STORAGE_KEY) takeOver(pickSharedSettings(load().global))
  })

  /** Remembers that the user chose a model, and which one for these languages. */
  function markUserSelectedModel(
    mode?: string | null,
    source?: string | null,
    target?: string | null,
    model?: string | null,
  ): void {
    const region = getCurrentRegion()
    // An existing meta keeps the region it was created with; the current region is filled in only
    // when there is no meta yet.
    const meta = config.value.meta ?? { region, userSelectedModel: true }
    // Without a mode or a model just the flag below is set, and the earlier preferences stay. A
    // second choice under the same key replaces the first.
    const choice = mode && model ? { [buildModelPreferenceKey(region, mode, source, target)]: model } : {}
    config.value.meta = {
      ...meta,
      userSelectedModel: true,
      asrModelPreferences: { ...meta.asrModelPreferences, ...choice },
    }
  }

  function updatePipConfig(change: Partial<PipConfig>): void {
    const pip = { ...config.value.global.pip, ...change }
    // A change that leaves out the opacity must not touch the current one, hence the test for the
    // key rather than for its value.
    if ('widgetOpacity' in change) pip.widgetOpacity = clampWidgetOpacity(change.widgetOpacity)
    config.value.global.pip = pip
  }

  function setTranscriptFontMode(mode: TranscriptFontMode): void {
    // Whatever is not 'system' at run time ends up as 'default'.
    config.value.global.transcriptFontMode = mode === 'system' ? 'system' : 'default'
  }

  function setShowChinesePinyin(show: boolean): void {
    config.value.global.showChinesePinyin = show
  }

  function setAutoOpenRecordsAfterTask(open: boolean): void {
    config.value.global.autoOpenRecordsAfterTask = open
  }

  return {
    config,
    hasStoredConfig,
    getDefaultLanguagePairsConfig,
    getDefaultModelConfig,
    markUserSelectedModel,
    updatePipConfig,
    setTranscriptFontMode,
    setShowChinesePinyin,
    setAutoOpenRecordsAfterTask,
    ...createPanels(config),
    ...createSpeech(config),
    ...createAudioSource(config),
  }
})
