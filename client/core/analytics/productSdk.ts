/** The product-analytics vendor's SDK behind the few calls that we make. */
import { loadVendorScript } from '../diagnostics/monitoring/vendorScript'
import { reportableFields, reportableText } from '../diagnostics/values'
import type { AnalyticsProperties } from './events'
import { productAnalyticsAccount } from './settings'

interface CapturedEvent {
  properties?: AnalyticsProperties
  $set?: AnalyticsProperties
  $set_once?: AnalyticsProperties
}

/** What the vendor's script puts on the page. */
export interface ProductVendor {
  init(key: string, options: AnalyticsProperties): unknown
  register(properties: AnalyticsProperties): void
  identify(distinctId: string): void
  capture(name: string, properties?: AnalyticsProperties): unknown
  reset(): void
  setPersonProperties(properties: AnalyticsProperties): void
  startSessionRecording(): void
  get_session_id(): string
}

declare global {
  interface Window {
    posthog?: ProductVendor
  }
}

/** The SDK adds the page's address by itself, and that may hold a call's or a sign-in's code. */
export function cleanCapturedEvent<T extends CapturedEvent | null>(event: T): T {
  if (!event) return event
  const cleaned: CapturedEvent = { ...event }
  for (const part of ['properties', '$set', '$set_once'] as const) {
    const properties = cleaned[part]
    if (properties) cleaned[part] = reportableFields(properties)
  }
  return cleaned as T
}

/** `data-` attributes carry what a style sheet shows, a draft's text for one. */
const TEXT_ATTRIBUTE =
  /^(?:alt|content|data-.+|download|label|placeholder|title|aria-(?:description|label|placeholder|valuetext))$/

/** An attribute as a recording may hold it: no text, no picture made in the page (a QR code opens its call). */
function cleanRecordedAttribute(name: string, value: string): string {
  if (TEXT_ATTRIBUTE.test(name) || value.startsWith('data:')) return ''
  return name === 'href' ? reportableText(value) : value
}

export interface ProductSdkOptions {
  recordSession: boolean
}

/** Resolves with the running SDK, or rejects when its script can't be had. */
export async function startProductSdk({ recordSession }: ProductSdkOptions): Promise<ProductVendor> {
  const { key, host, sdkUrl } = productAnalyticsAccount()
  await loadVendorScript(sdkUrl)
  const vendor = window.posthog
  if (!vendor) throw new Error('The analytics script brought no SDK')
  vendor.init(key, {
    api_host: host,
    defaults: '2025-05-24',
    person_profiles: 'identified_only',
    capture_pageview: 'history_change',
    capture_pageleave: true,
    disable_session_recording: !recordSession,
    before_send: cleanCapturedEvent,
    // What people say and type is theirs: clicks and recordings go out without any text.
    mask_all_text: true,
    mask_all_element_attributes: true,
    session_recording: {
      maskAllInputs: true,
      maskTextSelector: '*',
      maskAttributeFn: cleanRecordedAttribute,
      // A recording notes the address of each page and each request.
      maskNetworkRequestFn: ({ url }: { url?: string }) => ({ url: reportableText(url ?? '') }),
      maskCapturedNetworkRequestFn: reportableFields,
    },
  })
  return vendor
}
