/** The service's speech calls for tests: a small catalogue, and syntheses that wait to be answered. */
import { request, type RequestOptions } from '@/core/http'
import { getCurrentRegion } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import type { TtsSynthesizeRequest, TtsSynthesizeResult } from '@/realtime/speech'

const voice = (key: string, provider: string) => ({ key, voiceId: `${key}-id`, displayName: key, provider })

const SPOKEN = {
  enabled: true,
  presetSupported: true,
  cloneSupported: true,
  voiceKeys: ['ann', 'bob', 'slow'],
  defaultVoiceKey: 'bob',
  cloneProviders: ['fish', 'qwen_audio'],
}

/** German is known and has no voice. French is only spoken in the user's own. */
export function fakeCatalog(scope: string) {
  const cloned = { ...SPOKEN, presetSupported: false, voiceKeys: [] }
  const languages = { en: SPOKEN, zh: SPOKEN, ja: SPOKEN, de: { enabled: true }, fr: cloned }
  return {
    scope,
    schemaVersion: 2,
    catalogVersion: 'test',
    region: getCurrentRegion(),
    locale: getCurrentLocale(),
    languages,
    targets: languages,
    voices: { ann: voice('ann', 'fish'), bob: voice('bob', 'fish'), slow: voice('slow', 'qwen_audio') },
  }
}

export interface AskedSynthesis extends TtsSynthesizeRequest {
  /** Answers also a request that was aborted, as one that was already on its way would be. */
  answer(result: TtsSynthesizeResult): void
  fail(error?: Error): void
}

export function serveVoices(onSynthesis: (asked: AskedSynthesis) => void): void {
  request.request = ({ url = '', params, data }: RequestOptions) =>
    new Promise((resolve, reject) => {
      const answer = resolve as (result: unknown) => void
      const fail = (error = new Error('unavailable')) => reject(error)
      if (url === '/tts/synthesize') onSynthesis({ ...(data as TtsSynthesizeRequest), answer, fail })
      else if (url === '/tts/catalog') answer(fakeCatalog((params as { scope: string }).scope))
      else if (url === '/tts/providers') answer({ providers: {} })
      else fail()
    })
}
