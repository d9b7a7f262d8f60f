/*
 * Gives each legal document its translated name and the function that yields its address, and
 * opens that address outside the client; a failure to open is only logged.
 */
import { getPrivacyPolicyUrl, getTermsOfServiceUrl, type Region } from '@/core/region'
import { openUrlInOtherBrowser } from '@/core/versions'
import type { MessageKey } from '@/locales'

export type LegalDocument = 'terms' | 'privacy'

export const DOCUMENT_NAME: Readonly<Record<LegalDocument, MessageKey>> = {
  terms: 'auth.termsOfService',
  privacy: 'auth.privacyPolicy',
}

/**
 * Functions, because the address depends on the region of the call.
 */
const ADDRESS = { terms: getTermsOfServiceUrl, privacy: getPrivacyPolicyUrl }

/** Opens outside the client, where reading it changes nothing here. */
export function openLegalDocument(document: LegalDocument, region?: Region): void {
  openUrlInOtherBrowser(ADDRESS[document](region)).catch((error: unknown) =>
    console.warn('[SignIn] a document could not be opened:', error),
  )
}
