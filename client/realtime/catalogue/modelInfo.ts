/** What the current catalogue says about a single model: availability, names, socket, abilities. */
import { getCurrentLocale } from '@/locales'
import {
  ASR_ENDPOINT,
  BUILT_IN_AI_ASSISTANT_MODELS,
  FULL_AI_ASSISTANT_CAPABILITY,
  SPEECH_ENDPOINT,
} from './builtInModels'
import type { AiAssistantCapability, LocalizedText, RealtimeModelEntry } from './catalog'
import { DEFAULT_MODEL_CODE, normalizeModelCode } from './modelCodes'
import { getRealtimeCatalog } from './snapshot'

export const NATIVE_TRANSLATION_MODE = 'native'

/** The entry for the interface locale, else the English one, else the plain text, else the default. */
export function pickLocalizedText(
  texts: LocalizedText | undefined,
  plain: string | undefined,
  fallback: string,
): string {
  return texts?.[getCurrentLocale()] || texts?.['en-US'] || plain || fallback
}

function findOffered(code: unknown): RealtimeModelEntry | undefined {
  const wanted = normalizeModelCode(code)
  return getRealtimeCatalog().models.find(
    (model) => model.visible && model.available && normalizeModelCode(model.publicModelCode) === wanted,
  )
}

/** An empty code names the default model here, as everywhere a missing choice is looked up. */
export function isModelAvailable(code: unknown): boolean {
  return findOffered(code) !== undefined
}

export function getVisibleModel(code: string | null | undefined): RealtimeModelEntry | undefined {
  return code ? findOffered(code) : undefined
}

export function isModelSelectable(code: string | null | undefined): boolean {
  return getVisibleModel(code) !== undefined
}

export function getModelDisplayName(code: string | null | undefined): string {
  const model = getVisibleModel(code)
  return model && code ? pickLocalizedText(model.displayNames, model.displayName, code) : ''
}

export function getModelDescription(code: string | null | undefined): string {
  const model = getVisibleModel(code)
  return model ? pickLocalizedText(model.descriptions, model.description, '') : ''
}

/** Path of the interpretation socket for a model; an unavailable one runs where the default does. */
export function getModelWsEndpoint(code: unknown): string {
  const model = isModelAvailable(code) ? normalizeModelCode(code) : DEFAULT_MODEL_CODE
  return getVisibleModel(model)?.wsEndpoint || (model === '1.0' ? SPEECH_ENDPOINT : ASR_ENDPOINT)
}

export function getModelAiAssistantCapability(code: string | null | undefined): AiAssistantCapability | null {
  const capabilities = getVisibleModel(code)?.capabilities
  if (capabilities) return capabilities.aiAssistant ?? null
  return BUILT_IN_AI_ASSISTANT_MODELS.includes(normalizeModelCode(code)) ? FULL_AI_ASSISTANT_CAPABILITY : null
}

export function modelSupportsAiAssistant(code: string | null | undefined): boolean {
  return getModelAiAssistantCapability(code)?.supported ?? false
}

/** The model to ask the service for in a pair or one-way task. */
export function toBaseModelCode(code: unknown): string {
  const normalized = normalizeModelCode(code)
  const base = normalized === '1.1C' ? '1.1' : normalized
  return isModelAvailable(base) ? base : DEFAULT_MODEL_CODE
}

export function getSpeechShareTranslationMode(code: string | null | undefined): string {
  const stated = getVisibleModel(code)?.speechShareTranslationMode
  return stated || (normalizeModelCode(code) === '1.1' ? 'post_translate' : NATIVE_TRANSLATION_MODE)
}

/** Translation after recognition is switched off in this build, so every mode reads as native. */
export function isPostTranslateLabelEnabled(): boolean {
  return false
}

export function normalizeTranslationMode(_requested?: string | null): string {
  return NATIVE_TRANSLATION_MODE
}

export function resolveTranslationMode(_code?: string | null, _requested?: string | null): string {
  return NATIVE_TRANSLATION_MODE
}
