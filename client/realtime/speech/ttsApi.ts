/** The service's speech synthesis. Failures are the caller's: nothing here shows a toast. */
import * as calls from '@shared/service/speech'
import type { TtsCatalogScope, TtsSynthesizeRequest } from '@shared/service/speech'
import { callService, describeFailure, type RequestOptions } from '@/core/http'
import { getCurrentLocale } from '@/locales'

export const TtsVoiceSelectionSource = {
  MANUAL: 'manual',
  DEFAULT: 'default',
  LEGACY: 'legacy',
  RUNTIME_FALLBACK: 'runtime_fallback',
  UNKNOWN: 'unknown',
} as const
/**
 * The type shares its name with the constant, so one import gives both the values and the union of
 * their literals; an entry added to the object widens the union by itself.
 */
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

export type { TtsSynthesizeRequest, TtsSynthesizeResult } from '@shared/service/speech'

const SYNTHESIS_TIMEOUT_MS = 30_000
const CATALOG_NOT_READY_CODE = 2020

/**
 * The locale is read at each call, so a request made after a language switch asks for the new
 * language.
 */
const fetchCatalog = (scope: TtsCatalogScope = 'speechShare'): Promise<unknown> =>
  callService(calls.getTtsCatalog, { query: { scope, locale: getCurrentLocale() } }, { showError: false })

export const ttsApi = {
  fetchProviderAvailability: () => callService(calls.getTtsProviders, {}, { showError: false }),
  fetchCatalog,
  fetchProductCatalog: () => fetchCatalog('product'),
  // The caller's options are spread last and win over the defaults here: a caller can set another
  // timeout than 30 seconds, or turn the error display back on.
  synthesize: (body: TtsSynthesizeRequest, options?: RequestOptions) =>
    callService(
      calls.synthesize,
      { body },
      {
        timeout: SYNTHESIS_TIMEOUT_MS,
        showError: false,
        ...options,
      },
    ),
}

/** The service is still building its catalogue: any language may be speakable. */
export function isTtsCatalogNotReady(error: unknown): boolean {
  // Any other failure gives false as well, so false does not mean that the catalogue is ready.
  return describeFailure(error).businessCode === CATALOG_NOT_READY_CODE
}
