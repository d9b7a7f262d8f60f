import * as calls from '../../../src/shared/service/speech'
import { signedIn } from '../access'
import { serve, type CallTo } from '../contract'
import { text, type Answer, type Routes } from '../http'
import { synthesize } from '../live/sendResults'
import { regionOf } from '../login'
import { loudness, SPEECH_LEVEL, toneMp3 } from '../sound'
import type { TokenClaims } from '../tokens'
import type { World } from '../world'
import { LANGUAGES } from './languages'

const NO_VOICE = 2012
const CREATE_FAILED = 2013
const PREVIEW_MS = 600

interface VoiceClone {
  provider: string
  hasClone: boolean
}

const providersOf = (region: string): string[] => (region === 'cn' ? ['qwen_audio'] : ['fish', 'qwen_audio'])

/** The user's cloned voice in the region that they are signed in to. */
export const cloneOf = (world: World, { id, region }: Pick<TokenClaims, 'id' | 'region'>): VoiceClone =>
  world.area(`voice of ${id} in ${region}`, () => ({ provider: providersOf(region)[0]!, hasClone: false }))

const VOICES = ['Ava', 'Bruno', 'Mei'] as const
const keyOf = (name: string): string => `local_${name.toLowerCase()}`

function voicesOf(base: string) {
  return Object.fromEntries(
    VOICES.map((displayName) => {
      const key = keyOf(displayName)
      const preview = `${base}/api/tts/preview/${key}.mp3`
      return [
        key,
        {
          key,
          voiceId: `${key}_v1`,
          displayName,
          targetLanguages: LANGUAGES,
          previewUrls: Object.fromEntries(LANGUAGES.map((lang) => [lang, preview])),
          provider: 'qwen_audio',
          ...(displayName === 'Mei' && { group: 'mandarin' }),
        },
      ]
    }),
  )
}

function catalogue(call: CallTo<typeof calls.getTtsCatalog>): Answer {
  const region = regionOf(call)
  const scope = call.query.get('scope') === 'product' ? 'product' : 'speechShare'
  const voices = {
    presetSupported: true,
    voiceKeys: VOICES.map(keyOf),
    defaultVoiceKey: keyOf(VOICES[0]),
    cloneProviders: providersOf(region),
  }
  const language =
    scope === 'product'
      ? { enabled: true, ...voices }
      : { cloneSupported: true, playbackSupported: true, ...voices }
  return {
    data: {
      scope,
      schemaVersion: 2,
      catalogVersion: 'local-1',
      region,
      locale: call.query.get('locale') ?? 'en-US',
      [scope === 'product' ? 'languages' : 'targets']: Object.fromEntries(
        [...LANGUAGES, 'zhHant', 'yue'].map((code) => [code, language]),
      ),
      voices: voicesOf(call.base),
    },
  }
}

/** Voices, speech and the user's cloned voice. Whoever speaks, it is the same short tone. */
export function speechRoutes(world: World): Routes {
  const statusOf = ({ provider, hasClone }: VoiceClone) => ({
    provider,
    hasClone,
    requiresReEnrollment: false,
    unavailableReason: null,
    availableInCurrentRegion: true,
  })

  return serve(calls, {
    'GET /tts/catalog': catalogue,
    'GET /tts/preview/{file}': () => ({ plain: toneMp3(PREVIEW_MS), type: 'audio/mpeg' }),
    'GET /tts/providers': (call) => ({
      data: {
        providers: Object.fromEntries(providersOf(regionOf(call)).map((name) => [name, { available: true }])),
      },
    }),
    'POST /tts/synthesize': signedIn(world, (call, _user, claims) => {
      const said = text(call.body.text)
      const { hasClone } = cloneOf(world, claims)
      return {
        data: {
          ...(said && synthesize(said)),
          ...(call.body.voiceKind === 'clone' && {
            voiceCloneAvailable: hasClone,
            voiceCloneEnabled: hasClone,
          }),
          fallbackApplied: false,
          requestedProvider: call.body.platform,
          resolvedProvider: call.body.platform,
        },
      }
    }),

    'GET /voice-clone/status': signedIn(world, (_call, _user, claims) => ({
      data: statusOf(cloneOf(world, claims)),
    })),
    'POST /voice-clone/reset': signedIn(world, (_call, _user, claims) => {
      cloneOf(world, claims).hasClone = false
      return {}
    }),
    'POST /voice-clone/create': signedIn(world, async (call, _user, claims) => {
      const audio = call.body.get('audio')
      const provider = text(call.body.get('provider'))
      if (!(audio instanceof Blob)) return { code: CREATE_FAILED, msg: 'The recording could not be read' }
      const sound = Buffer.from(await audio.arrayBuffer())
      if (loudness(sound) < SPEECH_LEVEL) return { code: NO_VOICE, msg: 'No voice was heard' }
      const clone = cloneOf(world, claims)
      if (providersOf(claims.region).includes(provider)) clone.provider = provider
      clone.hasClone = true
      return { data: statusOf(clone) }
    }),
  })
}
