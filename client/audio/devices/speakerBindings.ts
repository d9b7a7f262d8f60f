/** On an iPhone the speaker follows the microphone: a headset is heard and spoken into as one. */
import type { AudioDeviceOption, IosMicrophoneSpeakerBinding } from '../types'
import { normalizeDeviceLabel } from './labels'

/**
 * Serves twice: as a device id to look up, and as the key that matchKey returns for a label that
 * reads like the built-in speaker.
 */
const BUILT_IN_SPEAKER_ID = 'builtin_speaker'
const BUILT_IN_MICROPHONE = /iphone麦克风|built-in microphone|内置麦克风/
const BUILT_IN_SPEAKER = /built-in speaker|扬声器|speaker/
const RECEIVER = /receiver|earpiece|听筒|接收器/

/** The part of the phone that one holds to the ear; nobody wants translations there. */
export const isReceiver = (label: string, type?: string): boolean =>
  type?.toLowerCase() === 'builtin_earpiece' || RECEIVER.test(normalizeDeviceLabel(label))

/**
 * Gives one binding per microphone, in the order of the microphones. Both speaker fields are null
 * where no speaker matches.
 */
export function bindSpeakersToMicrophones(
  microphones: readonly AudioDeviceOption[],
  speakers: readonly AudioDeviceOption[],
): IosMicrophoneSpeakerBinding[] {
  const candidates = speakers.filter(({ deviceId }) => deviceId !== 'default')
  return microphones.map((microphone) => {
    const speaker = findSpeaker(normalizeDeviceLabel(microphone.label), candidates)
    return {
      microphoneDeviceId: microphone.deviceId,
      microphoneLabel: microphone.label,
      speakerDeviceId: speaker?.deviceId ?? null,
      speakerLabel: speaker?.label ?? null,
    }
  })
}

/**
 * Expects a label that is already normalized. An empty one ends the search at once, as it would
 * otherwise equal the key of a speaker without a label. Equal names win. Only a built-in
 * microphone goes on to the phone's own speaker, first by id and then by label, so a headset
 * without a counterpart stays unbound.
 */
function findSpeaker(
  microphone: string,
  speakers: readonly AudioDeviceOption[],
): AudioDeviceOption | undefined {
  if (!microphone) return undefined
  const same = speakers.find(({ label }) => matchKey(label) === microphone)
  if (same || !BUILT_IN_MICROPHONE.test(microphone)) return same
  return (
    speakers.find(({ deviceId }) => deviceId === BUILT_IN_SPEAKER_ID) ??
    speakers.find(({ label }) => BUILT_IN_SPEAKER.test(normalizeDeviceLabel(label)))
  )
}

const matchKey = (label: string): string => {
  const normalized = normalizeDeviceLabel(label)
  return BUILT_IN_SPEAKER.test(normalized) ? BUILT_IN_SPEAKER_ID : normalized
}
