/*
 * Builds the parts that open, mix, switch and release sources over one shared `state`. The order
 * of creation follows their needs: the release and the mix builder go into the switch, and the
 * switch goes into sharing, toggles and reinitialization. Lost desktop helpers are tied to a
 * replacement here as well.
 */
import type { Devices } from '../devices/devices'
import type { Foundation } from '../foundation'
import type { Sound } from '../graph/sound'
import { createReinitialization } from '../session/reinitialize'
import { supportsWebSpeakerSinkSwitch } from '../session/speaker'
import type { CaptureState } from '../state'
import { createBrowserShare } from './browserShare'
import { createMixedStream } from './mixedStream'
import { createSourceRelease } from './release'
import { createSourceSwitch } from './switchAudioSource'
import type { SwitchRequest } from './switchRequest'
import { createSourceToggles } from './toggles'
import { createWindowsFallback } from './windowsFallback'

export type Sources = ReturnType<typeof createSources>

/** Which of the devices are open, and everything that changes that. */
export function createSources(state: CaptureState, parts: Foundation & Sound & Devices) {
  const release = createSourceRelease(state, parts)
  const buildMixedAudioStream = createMixedStream(state, parts)
  const switchAudioSource = createSourceSwitch(state, { ...parts, release, buildMixedAudioStream })
  const share = createBrowserShare(state, { ...parts, switchAudioSource })
  const toggles = createSourceToggles(state, {
    ...parts,
    release,
    share,
    switchAudioSource,
    supportsWebSpeakerSinkSwitch,
  })

  // Reads the chosen microphone when the helper is lost, not when the handler is registered. The
  // request is spread last, so `{ useSystem: true }` turns the microphone-only default into a mix.
  async function replaceHelper(request: Partial<SwitchRequest>): Promise<void> {
    const deviceId = state.currentMicrophoneId
    await switchAudioSource({
      useMicrophone: true,
      useSystem: false,
      deviceId,
      evidenceOrigin: 'unknown',
      ...request,
    })
  }
  // The flag asks for a microphone without the native helper, which has just been lost.
  parts.macMic.onLost(() => replaceHelper({ allowNativeMacVoiceMic: false }))
  // A lost mix is rebuilt through the switch with both sources, while system audio alone has its
  // own fallback.
  parts.windows.onLost({
    rebuildMixedSource: () => replaceHelper({ useSystem: true }),
    replaceSystemSource: createWindowsFallback(state, parts),
  })

  return {
    release,
    switchAudioSource,
    share,
    toggles,
    forceReinitializeAudioStream: createReinitialization(state, { ...parts, switchAudioSource }),
  }
}
