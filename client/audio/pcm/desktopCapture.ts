/** Checked entries to the sound that the desktop shell's helpers capture. */
import type {
  MacVoiceMicStartResult,
  NativeCaptureStoppedEvent,
  NativePcmChunk,
  WindowsLoopbackStartResult,
} from '@shared/desktop/nativeSound'
import type { Unsubscribe } from '@shared/desktopApi'
import { NATIVE_FEATURE, desktopApi, isNativeFeatureSupported, versionPort } from '@/core/platform'

/**
 * The whole set is required together, so a shell that can start a capture but not stop it or
 * report its end counts as having no bridge.
 */
const MAC_MEMBERS = [
  'startMacVoiceMicCapture',
  'stopMacVoiceMicCapture',
  'onMacVoiceMicPcm',
  'onMacVoiceMicStopped',
] as const

const WINDOWS_MEMBERS = [
  'startWindowsSystemAudioCaptureExcludingSelf',
  'stopWindowsSystemAudioCaptureExcludingSelf',
  'onWindowsSystemAudioPcm',
  'onWindowsSystemAudioStopped',
] as const

/**
 * True only in a shell on the given platform that has every listed member as a function. In a
 * plain browser api is undefined, its platform matches nothing, and the answer is false.
 */
function bridgeOffers(
  platform: string,
  members: readonly ((typeof MAC_MEMBERS)[number] | (typeof WINDOWS_MEMBERS)[number])[],
): boolean {
  const api = desktopApi()
  return api?.platform === platform && members.every((member) => typeof api[member] === 'function')
}

// The macOS voice-processing microphone

export const hasMacVoiceMicBridge = (): boolean => bridgeOffers('darwin', MAC_MEMBERS)

/**
 * The bridge is checked first, then the reported capability. An empty capability record on a mac
 * counts as a yes, while a record with other entries but without this one counts as a no.
 */
export function isMacNativeVoiceMicAvailable(): boolean {
  if (!hasMacVoiceMicBridge()) return false
  if (isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MAC_VOICE_MIC)) return true
  // Shells from before capability reporting have the microphone and say nothing at all.
  const { platform, nativeCapabilities } = versionPort.running()
  return platform === 'mac' && Object.keys(nativeCapabilities).length === 0
}

/**
 * Rejects before the shell is called. The check has also found the start member to be a function,
 * which is what the two non-null assertions rest on.
 */
export async function startNativeMacVoiceMic(): Promise<MacVoiceMicStartResult> {
  if (!isMacNativeVoiceMicAvailable()) {
    throw new Error('macOS native voice microphone capture is unavailable')
  }
  return await desktopApi()!.startMacVoiceMicCapture!()
}

/**
 * Makes no availability check: where the shell or the member is absent it simply resolves, so
 * clean-up code can call it without asking first.
 */
export async function stopNativeMacVoiceMic(): Promise<void> {
  await desktopApi()?.stopMacVoiceMicCapture?.()
}

/**
 * The result can be called in every case; without the bridge it is a function that does nothing,
 * so callers need no null check.
 */
export const subscribeNativeMacVoiceMicPcm = (listener: (chunk: NativePcmChunk) => void): Unsubscribe =>
  desktopApi()?.onMacVoiceMicPcm?.(listener) ?? nothing

export const subscribeNativeMacVoiceMicStopped = (
  listener: (event: NativeCaptureStoppedEvent) => void,
): Unsubscribe => desktopApi()?.onMacVoiceMicStopped?.(listener) ?? nothing

// The sound of Windows without the client's own

export const hasWindowsExcludeSelfBridge = (): boolean => bridgeOffers('win32', WINDOWS_MEMBERS)

/**
 * Stricter than the macOS check: the capability has to be reported, and a shell that reports
 * nothing is taken as unable.
 */
export const isWindowsSystemAudioExcludeSelfSupported = (): boolean =>
  hasWindowsExcludeSelfBridge() &&
  isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF)

/**
 * Like the macOS start, it rejects when support is missing, and the assertions below hold because
 * of that check.
 */
export async function startWindowsExcludeSelfCapture(): Promise<WindowsLoopbackStartResult> {
  if (!isWindowsSystemAudioExcludeSelfSupported()) {
    throw new Error('Windows process loopback system audio is unavailable')
  }
  return await desktopApi()!.startWindowsSystemAudioCaptureExcludingSelf!()
}

export async function stopWindowsExcludeSelfCapture(): Promise<void> {
  await desktopApi()?.stopWindowsSystemAudioCaptureExcludingSelf?.()
}

export const subscribeWindowsExcludeSelfPcm = (listener: (chunk: NativePcmChunk) => void): Unsubscribe =>
  desktopApi()?.onWindowsSystemAudioPcm?.(listener) ?? nothing

export const subscribeWindowsExcludeSelfStopped = (
  listener: (event: NativeCaptureStoppedEvent) => void,
): Unsubscribe => desktopApi()?.onWindowsSystemAudioStopped?.(listener) ?? nothing

/** The shell can answer a display capture with the system's sound. */
export function isLoopbackAudioSupported(): boolean {
  // Both halves must be there, since a loopback that was switched on has to be switched off again.
  const api = desktopApi()
  return typeof api?.enableLoopbackAudio === 'function' && typeof api.disableLoopbackAudio === 'function'
}

/** The shell came without a native program of its own: nothing helps but installing it again. */
export const isHelperMissing = (error: unknown): boolean =>
  /helper\S* (binary )?not found/i.test(String(error))

/**
 * A class of its own lets callers tell that no capture route is left from the failure of a single
 * one, by instanceof or by the fixed name.
 */
export class WindowsSystemAudioRoutesExhaustedError extends Error {
  override readonly name = 'WindowsSystemAudioRoutesExhaustedError'

  constructor(message = 'Windows system audio capture routes exhausted') {
    super(message)
  }
}

/**
 * Takes the place of an unsubscribe function where nothing was subscribed.
 */
function nothing(): void {}
