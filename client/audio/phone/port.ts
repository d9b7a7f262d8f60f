/**
 * The native audio of phone shells, as far as the rest of the client asks for it. The answers here are
 * those of every other place; inside a phone shell the real ones are loaded and connected at start-up.
 */
import { definePort } from '@/core/port'
import { t } from '@/locales'
import type { CaptureState } from '../state'
import type { AudioDeviceOption } from '../types'
import type { NativeCapture, NativeCaptureNeeds } from './nativeCapture'
import type {
  AndroidStartFailureRecorder,
  AudioOperationRecorder,
  IosAudioSnapshotOptions,
  MobileAudioSession,
  MobileTtsPlayback,
} from './types'

export interface PhoneAudioPort {
  getMobileAudioSession(): MobileAudioSession | null
  createMobileTtsPlayback(options?: { observeProgress?: boolean }): MobileTtsPlayback | null
  createNativeCapture(state: CaptureState, needs: NativeCaptureNeeds): NativeCapture

  /** Null where the page lists the inputs itself. */
  getNativeInputRouteSources(phoneLabel: string): Promise<AudioDeviceOption[] | null>
  /** The microphone request of the page; phones with input routes apply the route around it. */
  openMicrophoneWithInputRoute(constraints: MediaStreamConstraints): Promise<MediaStream>
  /** Whether the open stream could be moved to the wanted input without opening it again. */
  reusePhoneInputRoute(
    stream: MediaStream,
    currentId: string | null,
    wantedId: string | null,
  ): Promise<boolean>

  getAudioOperationRecorder(): AudioOperationRecorder | null
  resetAudioOperationRecorders(): void

  isIosAppAudioCaptureSupported(): boolean
  /** Resolves when the broadcast runs; a second call joins the first. */
  startIosBroadcast(): Promise<void>
  cancelIosBroadcastStart(): boolean
  /** Cancels a pending start and waits until it has settled. */
  abortIosBroadcastStart(): Promise<void>
  /** Shows the picker of a pending start again. */
  presentIosBroadcastPicker(): Promise<boolean>
  /** Asks a running broadcast to end, with this text for the user. */
  finishIosBroadcast(message: string, options?: { waitForFinish?: boolean }): Promise<boolean>
  /** Lets the user end the broadcast in the system's picker. */
  stopIosBroadcast(): Promise<void>
  onIosAppAudioLevel(listener: (level: number) => void): () => void

  reportIosAudioSnapshot(phase: string, options?: IosAudioSnapshotOptions): Promise<void>
  reportAndroidAudioInputDiagnostic(
    kind: 'devices' | 'capture_ready' | 'operation',
    inputs: readonly AudioDeviceOption[],
    track?: MediaStreamTrack,
    requestedId?: string | null,
  ): Promise<void>
  reportAndroidAudioOperation(
    operation: string,
    options?: { track?: MediaStreamTrack; requestedId?: string | null },
  ): Promise<void>
  reportAndroidBluetoothAudioState(event: { state: number; previousState: number }): Promise<void>
  createAndroidStartFailureRecorder(): AndroidStartFailureRecorder
  takeAndroidStartFailureSnapshot(error: unknown): { android_start_failure?: string }
}

export const phoneAudioPort = definePort<PhoneAudioPort>({
  getMobileAudioSession: () => null,
  createMobileTtsPlayback: () => null,
  createNativeCapture: () => ({
    subscribeNativeMobileCapture: () => null,
    unsubscribeNativeMobileCapture() {},
    hearsMicrophone: async () => false,
    async recoverInterruptedMobileCapture() {},
  }),

  getNativeInputRouteSources: async () => null,
  openMicrophoneWithInputRoute: async (constraints) => await navigator.mediaDevices.getUserMedia(constraints),
  reusePhoneInputRoute: async () => false,

  getAudioOperationRecorder: () => null,
  resetAudioOperationRecorders: () => {},

  isIosAppAudioCaptureSupported: () => false,
  startIosBroadcast: async () => {
    throw new Error(t('uiText.iosAudioUnsupported'))
  },
  cancelIosBroadcastStart: () => false,
  abortIosBroadcastStart: async () => {},
  presentIosBroadcastPicker: async () => false,
  finishIosBroadcast: async () => false,
  stopIosBroadcast: async () => {},
  onIosAppAudioLevel: () => () => {},

  reportIosAudioSnapshot: async () => {},
  reportAndroidAudioInputDiagnostic: async () => {},
  reportAndroidAudioOperation: async () => {},
  reportAndroidBluetoothAudioState: async () => {},
  createAndroidStartFailureRecorder: () => ({ recordState() {}, attach() {} }),
  takeAndroidStartFailureSnapshot: () => ({}),
})
