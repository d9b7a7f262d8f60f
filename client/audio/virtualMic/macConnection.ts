/** The virtual microphone of macOS: an input device that the shell builds from the client's own sound. */
import type { MacVirtualMicStatus } from '@shared/desktop/virtualMic'
import type { AudioSourceConfig } from '@/core/deviceSettings'
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { tryRepeatedly } from './attempts'
import { defaultMacVirtualMicStatus } from './status'

/**
 * Answers null unless the feature is supported, the platform is darwin and all three shell methods
 * exist. The Audio MIDI Setup method is a mere condition here and is not handed on.
 */
function bridge() {
  if (!isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MAC_VIRTUAL_MIC)) return null
  const { platform, getMacVirtualMicStatus, setMacVirtualMicEnabled, openMacAudioMidiSetup } =
    desktopApi() ?? {}
  if (platform !== 'darwin' || !getMacVirtualMicStatus || !setMacVirtualMicEnabled) return null
  return openMacAudioMidiSetup ? { getMacVirtualMicStatus, setMacVirtualMicEnabled } : null
}

export const isMacVirtualMicAvailable = (): boolean => bridge() !== null

/**
 * Without a bridge the caller gets a fresh copy, so changing its fields leaves the shared default
 * alone.
 */
export const readMacVirtualMicStatus = async (): Promise<MacVirtualMicStatus> =>
  (await bridge()?.getMacVirtualMicStatus()) ?? { ...defaultMacVirtualMicStatus }

export type MacVirtualMicChoice = Pick<AudioSourceConfig, 'virtualMicEnabled' | 'virtualMicMode'>

/**
 * Each connection made here has its own run and restart flag. Callers share one run at a time.
 */
export function createMacConnection() {
  let run: Promise<void> | null = null
  /** The device is to be built again, though it may stand. */
  let mustRestart = false

  async function connect(): Promise<void> {
    let failure: unknown
    try {
      const isConnected = await tryRepeatedly(async () => {
        const api = bridge()
        // True ends the attempts: without a bridge there is nothing to retry.
        if (!api) return true
        const isStanding = (await api.getMacVirtualMicStatus()).nativeHelperReady
        if (isStanding && !mustRestart) return true
        // Cleared before the call, not after it. A restart demanded while the shell is still
        // building sets the flag again, and the check after the call then asks for another
        // attempt.
        mustRestart = false
        try {
          return (await api.setMacVirtualMicEnabled(true, true)).nativeHelperReady && !mustRestart
        } catch (error) {
          // Kept instead of thrown, so that this attempt counts as unsuccessful and a later one
          // can still connect.
          failure = error
          return false
        }
      })
      if (isConnected) return
    } catch (error) {
      failure = error
    }
    // Attempts that merely found the helper not ready, without an error, end without a warning.
    if (failure) console.warn('[macVirtualMic] The virtual microphone was not connected:', failure)
  }

  /** Connects the virtual microphone that the user has chosen. Never fails. */
  return async function ensureMacSystemVirtualMicConnected(
    choice: MacVirtualMicChoice,
    { forceRestart = false }: { forceRestart?: boolean } = {},
  ): Promise<void> {
    if (!choice.virtualMicEnabled || choice.virtualMicMode !== 'macos-system') return
    if (!isMacVirtualMicAvailable()) return
    if (forceRestart) mustRestart = true
    if (run) {
      // A caller that joins a run is done if that run has taken up the restart. If the flag is
      // still set, another run follows.
      await run
      if (!mustRestart) return
    }
    // Several callers may wake from the same run. The first starts the next one and the others
    // join it, so two never build the device at once.
    run ??= connect().finally(() => (run = null))
    await run
  }
}

export const ensureMacSystemVirtualMicConnected = createMacConnection()
