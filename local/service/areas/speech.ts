/*
 * Offers the voice catalogue, short previews and speech for given texts. The catalogue and the
 * synthesis options depend on the region of the call and on whether the user has a clone, while
 * the sound itself comes from synthesize. The catalogue's preview addresses lead back to the
 * preview route here, so both must agree on the form of the file name.
 */
import * as calls from '../../../src/shared/service/speech'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type AnyCall, type Answer, type Routes } from '../http'
import { SCRIPT } from '../live/script'
import { regionOf } from '../login'
import { synthesize } from '../speech/synthesize'
import { idOf, keyOf, VOICES } from '../speech/voices'
import type { World } from '../world'
import { LANGUAGES } from './languages'
import { cloneOf, providersOf } from './voiceClone'

/**
 * Both the catalogue and the check in preview use this list, so a language that is advertised also
 * has a preview.
 */
const SPOKEN_LANGUAGES = [...LANGUAGES, 'zhHant', 'yue']

function voicesOf(base: string, region: string) {
  return Object.fromEntries(
    VOICES.map((voice) => {
      const key = keyOf(voice)
      // preview splits this name at its dots, so a key must not contain one.
      const previews = SPOKEN_LANGUAGES.map((lang) => [lang, `${base}/api/tts/preview/${key}.${lang}.mp3`])
      return [
        key,
        {
          key,
          voiceId: idOf(voice),
          displayName: voice.name,
          targetLanguages: SPOKEN_LANGUAGES,
          previewUrls: Object.fromEntries(previews),
          provider: voice.isOfFirstProvider ? providersOf(region)[0] : 'qwen_audio',
          group: voice.group,
        },
      ]
    }),
  )
}

/** The conversation's greeting, or in a language that it lacks, that language's own name. */
function previewText(language: string): string {
  const greetings: Record<string, string> = SCRIPT[0]!.text
  // Both are looked up as zh-TW, first among the greetings and then among the language names.
  const code = language === 'zhHant' || language === 'yue' ? 'zh-TW' : language
  // Without a French greeting, fr would give "français", as the name is asked for in the language
  // itself.
  return greetings[code] ?? new Intl.DisplayNames(code, { type: 'language' }).of(code) ?? code
}

async function preview(world: World, file: string): Promise<Answer<never>> {
  // A name such as key.de.mp3 gives the voice and "de"; the ending is ignored. A name without a
  // dot leaves the language empty and is answered with 404.
  const [voiceId, language = ''] = file.split('.')
  if (!SPOKEN_LANGUAGES.includes(language)) return { code: 404, msg: 'No such preview', status: 404 }
  const { audioDataBase64 } = await synthesize(world, { text: previewText(language), language, voiceId })
  return { plain: Buffer.from(audioDataBase64, 'base64'), type: 'audio/mpeg' }
}

export function voiceCatalogue(call: AnyCall, scope: string, locale: string | null) {
  const region = regionOf(call)
  const voices = {
    presetSupported: true,
    voiceKeys: VOICES.map(keyOf),
    defaultVoiceKey: keyOf(VOICES[0]),
    cloneProviders: providersOf(region),
  }
  // The two scopes describe the same voices under different flags, and below under different keys:
  // "languages" for a product, "targets" otherwise.
  const language =
    scope === 'product'
      ? { enabled: true, ...voices }
      : { cloneSupported: true, playbackSupported: true, ...voices }
  return {
    scope,
    schemaVersion: 2,
    catalogVersion: 'local-1',
    region,
    locale: locale ?? 'en-US',
    [scope === 'product' ? 'languages' : 'targets']: Object.fromEntries(
      SPOKEN_LANGUAGES.map((code) => [code, language]),
    ),
    voices: voicesOf(call.base, region),
  }
}

/** The voices on offer, and texts spoken in them. */
export function speechRoutes(world: World): Routes {
  return serve(calls, {
    'GET /tts/catalog': (call) => {
      // A missing or unknown scope counts as speechShare.
      const scope = call.query.get('scope') === 'product' ? 'product' : 'speechShare'
      return { data: voiceCatalogue(call, scope, call.query.get('locale')) }
    },
    'GET /tts/preview/{file}': (call) => preview(world, call.params.file),
    'GET /tts/providers': (call) => ({
      data: {
        providers: Object.fromEntries(providersOf(regionOf(call)).map((name) => [name, { available: true }])),
      },
    }),
    'POST /tts/synthesize': signedIn(world, async (call, _user, claims) => {
      const said = text(call.body.text)
      const { hasClone } = cloneOf(world, claims)
      const { transType, voiceId, voiceKind, speed } = call.body
      // Whoever has no clone gets a preset voice, even when the request asks for the clone.
      const voice = { voiceId, speed, voiceKind: hasClone ? voiceKind : 'preset' } as const
      // Cuts at the first hyphen: en-de gives "de" and en-zh-TW gives "zh-TW". Without a hyphen
      // indexOf is -1, and the whole string is the language.
      const language = transType.slice(transType.indexOf('-') + 1)
      return {
        data: {
          ...(said && (await synthesize(world, { text: said, language, ...voice }))),
          ...(voiceKind === 'clone' && {
            voiceCloneAvailable: hasClone,
            voiceCloneEnabled: hasClone,
          }),
          fallbackApplied: false,
          requestedProvider: call.body.platform,
          resolvedProvider: call.body.platform,
        },
      }
    }),
  })
}
