/** The service's voices and how each of them sounds. */
import type { Utterance } from './espeak'

export interface Voice extends Pick<Utterance, 'variant' | 'pitch'> {
  name: string
  /** Served by the region's first provider, which outside China takes several requests at once. */
  isOfFirstProvider?: boolean
  group?: 'mandarin'
}

export const VOICES: readonly [Voice, ...Voice[]] = [
  { name: 'Ava', variant: 'f3', pitch: 50 },
  { name: 'Bruno', variant: 'm3', pitch: 35, isOfFirstProvider: true },
  { name: 'Mei', variant: 'f5', pitch: 75, group: 'mandarin' },
]

/** Stands for every user's own voice. */
const CLONE: Voice = { name: 'Clone', variant: 'm2', pitch: 65 }

export const keyOf = ({ name }: Voice): string => `local_${name.toLowerCase()}`
export const idOf = (voice: Voice): string => `${keyOf(voice)}_v1`

export interface VoiceRequest {
  voiceId?: string | null
  voiceKind?: 'preset' | 'clone'
  speed?: number
}

/** Whoever asks for an unknown voice, or for none, gets the first. */
export function findVoice({ voiceId, voiceKind }: VoiceRequest): Voice {
  if (voiceKind === 'clone') return CLONE
  return VOICES.find((voice) => voiceId === keyOf(voice) || voiceId === idOf(voice)) ?? VOICES[0]
}
