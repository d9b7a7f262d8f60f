/** Rules that hold for single settings, whenever they are read or written. */
import { fieldsOf } from '@shared/util/record'
import { buildDefaultAudioSource } from './defaults'
import { boundedNumber, clamp, layOver } from './storedFields'
import type {
  AudioSourceConfig,
  SpeechShareTtsPlayback,
  SpeechShareViewerTtsPlayback,
  TextDisplayMode,
} from './types'

export const TEXT_DISPLAY_MODES: readonly TextDisplayMode[] = [
  'mixed',
  'split',
  'translation-only',
  'original-only',
]

/**
 * Rounds first, then limits: 12.6 becomes 13 and then 40, and 140 becomes 100. A value that is no
 * finite number, such as "70" or NaN, gives 80 and not the nearest limit.
 */
export const clampWidgetOpacity = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? clamp(Math.round(value), 40, 100) : 80

/**
 * The delay has a lower limit but no upper one. A stored value that is no record at all still
 * gives a full set of numbers.
 */
export function normalizeSpeechShareTtsPlayback(stored: unknown): SpeechShareTtsPlayback {
  const { volume, playbackDelay, speed } = fieldsOf(stored)
  return {
    volume: boundedNumber(volume, 0.7, 0, 1),
    playbackDelay: boundedNumber(playbackDelay, 1, 0),
    speed: boundedNumber(speed, 1, 0.1, 2),
  }
}

/**
 * The viewer's delay falls back to 0, where the speaker's falls back to 1, and there is no speed
 * here.
 */
export function normalizeSpeechShareViewerTtsPlayback(stored: unknown): SpeechShareViewerTtsPlayback {
  const { volume, playbackDelay } = fieldsOf(stored)
  return { volume: boundedNumber(volume, 0.7, 0, 1), playbackDelay: boundedNumber(playbackDelay, 0, 0) }
}

/**
 * Raising this makes every stored preference read as false until it is set again. The default
 * audio source spells out the same number.
 */
const EXCLUDE_SELF_VERSION = 2

/** Whether to capture the computer's sound without our own. Answers of older versions don't count. */
export function resolveWindowsExcludeSelfPreference(stored: unknown): boolean {
  const audioSource = fieldsOf(stored)
  // A record with enabled set to true but version 1 gives false.
  if (audioSource.windowsSystemAudioExcludeSelfPreferenceVersion !== EXCLUDE_SELF_VERSION) return false
  const enabled = audioSource.windowsSystemAudioExcludeSelfEnabled
  // Without a boolean the capture mode decides. windowsExcludeSelf writes 'auto' or
  // 'desktopCapture', so the mode tested here doesn't come from it.
  return typeof enabled === 'boolean'
    ? enabled
    : audioSource.windowsSystemAudioCaptureMode === 'processLoopbackExcludeSelf'
}

type WindowsExcludeSelf = Pick<
  AudioSourceConfig,
  | 'windowsSystemAudioExcludeSelfEnabled'
  | 'windowsSystemAudioExcludeSelfPreferenceVersion'
  | 'windowsSystemAudioCaptureMode'
>

/** The three fields of the preference, which always agree. */
export const windowsExcludeSelf = (enabled: boolean): WindowsExcludeSelf => ({
  windowsSystemAudioExcludeSelfEnabled: enabled,
  windowsSystemAudioExcludeSelfPreferenceVersion: EXCLUDE_SELF_VERSION,
  windowsSystemAudioCaptureMode: enabled ? 'auto' : 'desktopCapture',
})

/** Fills what is missing and brings the capture preference in order. */
export const repairAudioSource = (stored: unknown): AudioSourceConfig => ({
  ...layOver(buildDefaultAudioSource(), stored, {
    virtualMicMode: ['device', 'macos-system', 'windows-system'],
  }),
  ...windowsExcludeSelf(resolveWindowsExcludeSelfPreference(stored)),
})
