/** Plays one synthesised clip: through the phone's audio session where there is one, else in an audio element. */
import { withinTime } from '@shared/util/time'
import { type MobileTtsPlayback, phoneAudioPort, useAudioStreamStore } from '@/audio'
import { clampVolume, setVolume, silence, unlockOnPress } from '@/kit/audioElement'
import { type PlaybackOutcome, watchTrialAudioPlayback } from './watchTrialAudioPlayback'

/**
 * Bounds the whole native playback, from the start to the report of its end, in case no report
 * comes.
 */
const NATIVE_TIMEOUT_MS = 30_000

interface ClipOptions {
  volume: number
  signal: AbortSignal
  isWanted: () => boolean
}

export interface ClipPlayer {
  play(base64: string, options: ClipOptions): Promise<PlaybackOutcome>
  dispose(): void
}

const warn = (error: unknown): void => console.warn('[Onboarding] The player did not stop:', error)

/**
 * The decoded string holds one character per byte, so each character code is a byte. A WAV file
 * has "RIFF" at its start and "WAVE" at offset 8; anything else is labelled as MPEG audio.
 */
export function decodeClip(base64: string): Blob {
  const bytes = atob(base64)
  const isWav = bytes.startsWith('RIFF') && bytes.startsWith('WAVE', 8)
  return new Blob([Uint8Array.from(bytes, (byte) => byte.charCodeAt(0))], {
    type: isWav ? 'audio/wav' : 'audio/mpeg',
  })
}

async function playInElement(
  element: HTMLAudioElement,
  base64: string,
  { volume, signal, isWanted }: ClipOptions,
): Promise<PlaybackOutcome> {
  const url = URL.createObjectURL(decodeClip(base64))
  // The default speaker is passed on as an empty id, the same as when none is chosen.
  const speaker = useAudioStreamStore().currentSpeakerId ?? ''
  element.src = url
  setVolume(element, clampVolume(volume))
  try {
    // The await matters: without it the finally block would silence the element and revoke its
    // address while the clip was still starting.
    return await watchTrialAudioPlayback(element, signal, isWanted, speaker === 'default' ? '' : speaker)
  } finally {
    silence(element)
    URL.revokeObjectURL(url)
  }
}

async function playNatively(
  player: MobileTtsPlayback,
  audioDataBase64: string,
  { volume, signal }: ClipOptions,
): Promise<PlaybackOutcome> {
  // The first event to settle the promise decides, and later ones have no effect. So a failure
  // reported after an abort still leaves "cancelled".
  const played = new Promise<PlaybackOutcome>((resolve, reject) => {
    const fail = (): void => reject(new Error('playback_failed'))
    signal.addEventListener('abort', () => resolve('cancelled'), { once: true })
    player
      .play({ audioDataBase64, volume, signal, onEnded: () => resolve('ended'), onFailed: fail })
      .then((hasStarted) => hasStarted || fail(), fail)
  })
  try {
    return await withinTime(NATIVE_TIMEOUT_MS, played)
  } finally {
    // Runs after every outcome, also after a timeout, when the clip may still be sounding. An
    // error here is only logged, so it doesn't replace the outcome.
    player.stop().catch(warn)
  }
}

export function createClipPlayer(): ClipPlayer {
  let native: MobileTtsPlayback | null = null
  // One element serves all clips, so what a press unlocks is the element that later plays.
  const element = new Audio()
  unlockOnPress(element)
  return {
    play(base64, options) {
      // A native player is kept once there is one. While the port gives none, it is asked again at
      // each clip and the element plays instead.
      native ??= phoneAudioPort.createMobileTtsPlayback()
      return native ? playNatively(native, base64, options) : playInElement(element, base64, options)
    },
    dispose: () => void native?.dispose().catch(warn),
  }
}
