/** The service's speech synthesis. Failures are the caller's: nothing here shows a toast. */
import { describeFailure, request, type RequestOptions } from '@/core/http'
import { getCurrentLocale } from '@/locales'
import type { TtsCatalogScope } from './catalog'

export const TtsVoiceSelectionSource = {
  MANUAL: 'manual',
  DEFAULT: 'default',
  LEGACY: 'legacy',
  RUNTIME_FALLBACK: 'runtime_fallback',
  UNKNOWN: 'unknown',
} as const
export type TtsVoiceSelectionSource = (typeof TtsVoiceSelectionSource)[keyof typeof TtsVoiceSelectionSource]

export const TtsVoiceResolvedFrom = {
  MANUAL: 'manual',
  DEFAULT: 'default',
  PERSISTED: 'persisted',
  PROVIDER_AVAILABILITY: 'provider_availability',
  CLONE: 'clone',
  UNKNOWN: 'unknown',
} as const
export type TtsVoiceResolvedFrom = (typeof TtsVoiceResolvedFrom)[keyof typeof TtsVoiceResolvedFrom]

export interface TtsSynthesizeRequest {
  readonly text: string
  /** Source code, a hyphen, target code. */
  readonly transType: string
  readonly voiceId: string
  readonly speed: number
  /** The provider. */
  readonly platform?: string
  readonly voiceKind: 'preset' | 'clone'
  readonly voiceSelectionSource: TtsVoiceSelectionSource
  readonly voiceResolvedFrom: TtsVoiceResolvedFrom
}

export interface TtsSynthesizeResult {
  /** MP3; absent when nothing was synthesised. */
  readonly audioDataBase64?: string
  readonly duration?: number
  /** False when the cloned voice could not be used. */
  readonly voiceCloneAvailable?: boolean
  readonly voiceCloneEnabled?: boolean
  readonly fallbackApplied?: boolean
  readonly fallbackActive?: boolean
  readonly fallbackReason?: string
  readonly requestedProvider?: string
  readonly resolvedProvider?: string
}

const SYNTHESIS_TIMEOUT_MS = 30_000
const CATALOG_NOT_READY_CODE = 2020

const fetchCatalog = (scope: TtsCatalogScope = 'speechShare'): Promise<unknown> =>
  request.get('/tts/catalog', { params: { scope, locale: getCurrentLocale() }, showError: false })

export const ttsApi = {
  fetchProviderAvailability: () =>
    request.get<{ providers?: Record<string, unknown> } | null>('/tts/providers', { showError: false }),
  fetchCatalog,
  fetchProductCatalog: () => fetchCatalog('product'),
  synthesize: (body: TtsSynthesizeRequest, options?: RequestOptions) =>
    request.post<TtsSynthesizeResult>('/tts/synthesize', body, {
      timeout: SYNTHESIS_TIMEOUT_MS,
      showError: false,
      ...options,
    }),
}

/** The service is still building its catalogue: any language may be speakable. */
export function isTtsCatalogNotReady(error: unknown): boolean {
  return describeFailure(error).businessCode === CATALOG_NOT_READY_CODE
}
