/** The settings of a presentation while its dialog is open. Nothing leaves here before it is confirmed. */
import { shallowRef, watch } from 'vue'
import { buildModelPreferenceKey, useUserConfigStore } from '@/core/deviceSettings'
import { getCurrentRegion } from '@/core/region'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import {
  getAutomaticModel,
  getModelCandidates,
  getRealtimeCatalog,
  getSpeechShareModel,
  refreshRealtimeCatalog,
} from '@/realtime/catalogue'
import {
  chooseSource,
  maxTargets,
  normalizeSettings,
  type PresentationSettings,
  selectedTargets,
  type SettingsChange,
  switchRole,
  toggleTarget,
} from './settingsRules'

/**
 * Preferences are read and stored under this same mode, or a confirmed pick would not be found
 * again.
 */
const MODE = 'speech_share'

/**
 * Functions, so that the watcher can track them and each check sees the present state.
 */
export interface SettingsDraftOptions {
  configured(): PresentationSettings
  isOpen(): boolean
  canEdit(): boolean
}

const candidatesFor = (settings: PresentationSettings): string[] =>
  getModelCandidates(MODE, settings.sourceLang, selectedTargets(settings))

export function useSettingsDraft({ configured, isOpen, canEdit }: SettingsDraftOptions) {
  const userConfig = useUserConfigStore()
  // Shallow, so a change shows only when the whole object is replaced; setting a field inside
  // would go unnoticed.
  const settings = shallowRef(configured())
  // True once the user picks a model. It keeps the catalogue from replacing that pick, until the
  // dialog is reopened or the source changes.
  let isModelPicked = false

  const warn = (key: MessageKey): void => void toast.warning(t(key, { max: maxTargets(settings.value) }))

  // Fits the languages to the model as well, so targets that it can't do drop out. The base lets
  // an opening start from the configured settings instead of the draft.
  function setModel(code: string, base = settings.value): void {
    settings.value = normalizeSettings({ ...base, modelCode: getSpeechShareModel(code).publicModelCode })
  }

  /** The one that the user chose for this source before, else the catalogue's. */
  function preferredModel(): string {
    const { sourceLang, modelCode } = settings.value
    if (isModelPicked || !canEdit()) return modelCode
    const key = buildModelPreferenceKey(getCurrentRegion(), MODE, sourceLang, null)
    const stored = userConfig.config.meta?.asrModelPreferences?.[key]
    // A stored choice counts only while that model can still do the draft's languages.
    if (stored && candidatesFor(settings.value).includes(stored)) return stored
    return getAutomaticModel(MODE, sourceLang, selectedTargets(settings.value)) || modelCode
  }

  function followCatalogue(): void {
    if (isOpen()) setModel(preferredModel())
  }

  // Compared as JSON, so an equal object built anew doesn't reset the draft. On the immediate
  // first run wasOpen is undefined, which counts as closed.
  watch(
    [isOpen, () => JSON.stringify(configured())],
    ([open], [wasOpen]) => {
      if (!open) return
      if (!wasOpen) isModelPicked = false
      // Draft languages give way to the configured ones, also when those change while the dialog
      // is open; a picked model survives that.
      setModel((isModelPicked ? settings.value : configured()).modelCode, configured())
      // The configured model shows at once, and the preferred one follows when the refresh is
      // done, if the dialog is still open.
      void refreshRealtimeCatalog().then(followCatalogue)
    },
    { immediate: true },
  )
  watch(getRealtimeCatalog, followCatalogue)

  /** Tells the user when it isn't. */
  function isEditable(): boolean {
    if (!canEdit()) warn('speechShare.modeLockedTip')
    return canEdit()
  }

  function apply(change: SettingsChange): void {
    if (!isEditable()) return
    if (typeof change === 'string') warn(change)
    else settings.value = change
  }

  function findObstacle(): MessageKey | null {
    const { modelCode, mainTargetLang } = settings.value
    // Checked again here, because a change of targets can leave the draft with a model that
    // doesn't support them.
    if (!candidatesFor(settings.value).includes(modelCode)) return 'language.noModelSupportsThisLanguagePair'
    return mainTargetLang ? null : 'speechShare.targetRequired'
  }

  return {
    settings,
    isEditable,
    toggleTarget: (code: string): void => apply(toggleTarget(settings.value, code)),
    switchRole: (code: string): void => apply(switchRole(settings.value, code)),
    chooseSource(code: string): void {
      const before = settings.value.sourceLang
      apply(chooseSource(settings.value, code))
      // Unchanged when the choice was refused or normalized back to the same source; the picked
      // model then stays.
      if (settings.value.sourceLang === before) return
      // The pick was made for the former source, and while it stood, preferredModel would just
      // return the present model.
      isModelPicked = false
      setModel(preferredModel())
    },
    pickModel(code: string): void {
      if (!isEditable()) return
      isModelPicked = true
      setModel(code)
    },
    /** Null, and a warning, when no task could run with them. */
    confirm(): PresentationSettings | null {
      if (!isEditable()) return null
      const obstacle = findObstacle()
      if (obstacle) {
        warn(obstacle)
        return null
      }
      const { sourceLang, modelCode } = settings.value
      // Only a pick is remembered. An automatic model is not, so the next opening can follow the
      // catalogue.
      if (isModelPicked) userConfig.markUserSelectedModel(MODE, sourceLang, null, modelCode)
      // The caller gets the main target first and no duplicates.
      return { ...settings.value, targetLangs: selectedTargets(settings.value) }
    },
  }
}

export type SettingsDraft = ReturnType<typeof useSettingsDraft>
