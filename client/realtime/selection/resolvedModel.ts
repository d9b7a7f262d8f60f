/**
 * The model that the task really runs on. The service may choose another than the user did; the user
 * hears of it once, and only when the choice had been their own.
 */
import type { Ref } from 'vue'
import { normalizeModelCode } from '../catalogue/modelCodes'
import { getModelWsEndpoint, isModelAvailable, normalizeTranslationMode } from '../catalogue/modelInfo'
import { modelUnavailableText } from './modelUnavailable'

export interface ResolvedModelOptions {
  activeModelCode: Ref<string | null>
  selectedModel: Readonly<Ref<string>>
  resolvedWsEndpoint: Ref<string>
  translationMode: Ref<string>
  saveTranslationMode(mode: string): void
  hasUserChosenModel(): boolean
  refreshRealtimeCatalog(how?: { mayBeShared?: boolean }): Promise<unknown>
  showWarning(message: string): void
}

/** The public code of a model, or nothing when none is named. */
function namedModel(value: unknown): string {
  return typeof value === 'string' && value.trim() ? normalizeModelCode(value.trim()) : ''
}

export function createResolvedModel(options: ResolvedModelOptions) {
  let pendingSwitch: { from: string; to: string } | null = null

  function activate(model: string): void {
    options.activeModelCode.value = model
    options.resolvedWsEndpoint.value = getModelWsEndpoint(model)
  }

  function refreshCatalog(how: { mayBeShared: boolean }): void {
    options
      .refreshRealtimeCatalog(how)
      .catch((error: unknown) => console.warn('[realtime-catalog] refresh failed:', error))
  }

  /** The service told us to fall back; the next launch asks for this model. */
  function switchModel(fromModel: unknown, toModel: unknown): boolean {
    const to = namedModel(toModel)
    if (!to) return false
    const from =
      namedModel(fromModel) || namedModel(options.activeModelCode.value ?? options.selectedModel.value)
    pendingSwitch = from && isModelAvailable(to) ? { from, to } : null
    activate(to)
    refreshCatalog({ mayBeShared: false })
    return true
  }

  function applyResolvedModelState(response: {
    resolvedPublicModelCode?: string
    fallbackFrom?: string
    translationMode?: string
  }): void {
    const model = namedModel(response.resolvedPublicModelCode)
    if (!model) return
    activate(model)
    if (response.translationMode) {
      const mode = normalizeTranslationMode(response.translationMode)
      options.translationMode.value = mode
      options.saveTranslationMode(mode)
    }
    const fallbackFrom = namedModel(response.fallbackFrom)
    refreshCatalog({ mayBeShared: !fallbackFrom || pendingSwitch !== null })
    // After an announced switch the service may still have found room on the old model.
    const from = pendingSwitch?.from ?? fallbackFrom
    pendingSwitch = null
    if (from && from !== model && options.hasUserChosenModel() && isModelAvailable(model)) {
      options.showWarning(modelUnavailableText(from, model))
    }
  }

  function clearPendingModelFallbackSwitchNotice(): void {
    pendingSwitch = null
  }

  return {
    switchModel,
    applyResolvedModelState,
    clearPendingModelFallbackSwitchNotice,
    /** The next task runs on the chosen model again. */
    reset(): void {
      options.activeModelCode.value = null
      options.resolvedWsEndpoint.value = getModelWsEndpoint(options.selectedModel.value)
      clearPendingModelFallbackSwitchNotice()
    },
  }
}
