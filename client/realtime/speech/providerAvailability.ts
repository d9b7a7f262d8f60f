/** Which speech providers the service can use just now, asked at most every 15 seconds. */
import { shallowRef } from 'vue'
import { isRecord } from '@shared/util/record'
import { ttsApi } from './ttsApi'

const REFRESH_INTERVAL_MS = 15_000

/** Provider to its record, whose content is the service's own. */
export type TtsProviderAvailability = Readonly<Record<string, unknown>>

export const ttsProviderAvailability = shallowRef<TtsProviderAvailability>({})

let lastAttempt = Number.NEGATIVE_INFINITY
let pending: Promise<TtsProviderAvailability> | null = null

async function load(): Promise<TtsProviderAvailability> {
  try {
    const answer = await ttsApi.fetchProviderAvailability()
    ttsProviderAvailability.value = isRecord(answer?.providers) ? { ...answer.providers } : {}
    return ttsProviderAvailability.value
  } finally {
    lastAttempt = Date.now()
    pending = null
  }
}

/** Fails with the request's error; the map from before then serves until the next attempt. */
export async function fetchTtsProviderAvailability(force = false): Promise<TtsProviderAvailability> {
  if (!force && Date.now() - lastAttempt < REFRESH_INTERVAL_MS) return ttsProviderAvailability.value
  pending ??= load()
  return pending
}
