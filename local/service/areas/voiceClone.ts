/** The user's cloned voice: made from a recorded sample, one for each user and region. */
import * as calls from '../../../src/shared/service/speech'
import { WAV_HEADER_BYTES } from '../../../src/shared/util/wav'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type Routes } from '../http'
import { loudness, SPEECH_LEVEL, wavFile } from '../sound'
import type { TokenClaims } from '../tokens'
import type { World } from '../world'

const NO_VOICE = 2012
const CREATE_FAILED = 2013
const SAMPLE_RATE = 24_000

interface VoiceClone {
  provider: string
  hasClone: boolean
}

export const providersOf = (region: string): string[] =>
  region === 'cn' ? ['qwen_audio'] : ['fish', 'qwen_audio']

/** The user's cloned voice in the region that they are signed in to. */
export const cloneOf = (world: World, { id, region }: Pick<TokenClaims, 'id' | 'region'>): VoiceClone =>
  world.area(`voice of ${id} in ${region}`, () => ({ provider: providersOf(region)[0]!, hasClone: false }))

const statusOf = ({ provider, hasClone }: VoiceClone) => ({
  provider,
  hasClone,
  requiresReEnrollment: false,
  unavailableReason: null,
  availableInCurrentRegion: true,
})

/** The samples of a 24 kHz mono 16-bit file whose header is true to the byte; null for any other. */
async function readSample(audio: unknown): Promise<Buffer | null> {
  if (!(audio instanceof Blob)) return null
  const file = Buffer.from(await audio.arrayBuffer())
  const pcm = file.subarray(WAV_HEADER_BYTES)
  return pcm.length % 2 === 0 && file.equals(wavFile(pcm, SAMPLE_RATE)) ? pcm : null
}

export function voiceCloneRoutes(world: World): Routes {
  return serve(calls, {
    'GET /voice-clone/status': signedIn(world, (_call, _user, claims) => ({
      data: statusOf(cloneOf(world, claims)),
    })),
    'POST /voice-clone/reset': signedIn(world, (_call, _user, claims) => {
      cloneOf(world, claims).hasClone = false
      return {}
    }),
    'POST /voice-clone/create': signedIn(world, async (call, _user, claims) => {
      const pcm = await readSample(call.body.get('audio'))
      if (!pcm) return { code: CREATE_FAILED, msg: 'The recording is no 24 kHz mono 16-bit WAV file' }
      if (loudness(pcm) < SPEECH_LEVEL) return { code: NO_VOICE, msg: 'No voice was heard' }
      const clone = cloneOf(world, claims)
      const provider = text(call.body.get('provider'))
      if (providersOf(claims.region).includes(provider)) clone.provider = provider
      clone.hasClone = true
      return { data: statusOf(clone) }
    }),
  })
}
