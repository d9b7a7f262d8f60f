/*
 * Offers the harness's audio file in the shape of an input device, or an empty list when the
 * harness is off or has no file.
 */
import { readDesktopHarnessConfig } from '../pcm/harnessAudio'
import type { AudioDeviceOption } from '../types'

/** The recorded file as the one microphone there is. */
export async function getDesktopHarnessAudioDevices(): Promise<AudioDeviceOption[]> {
  const { enabled, audioFileConfigured, audioFileName } = await readDesktopHarnessConfig()
  if (!enabled || !audioFileConfigured) return []
  const label = 'Desktop harness audio'
  // Both ids are constants; only the label follows the file name.
  return [
    {
      deviceId: 'desktop-harness-audio-file',
      groupId: 'desktop-harness',
      kind: 'audioinput',
      label: audioFileName ? `${label}: ${audioFileName}` : label,
    },
  ]
}
