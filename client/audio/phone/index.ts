/**
 * Audio of the phone shells, as the rest of the client reaches it. These are the answers of every
 * place without a phone's native audio: no session, no routes, no broadcast, nothing to report.
 */
import { readonly, shallowRef, type Ref } from 'vue'
import { t } from '@/locales'
import type { AudioDeviceOption } from '../types'
import type {
  AndroidStartFailureRecorder,
  AudioOperationRecord,
  AudioOperationState,
  IosAudioSnapshotOptions,
  MobileAudioSelection,
  MobileAudioSession,
  MobileTtsPlayback,
} from './types'

export type * from './types'

// Native session

const NATIVE_ID_PREFIX = 'mobile-native:'
const PHONE_ID = `${NATIVE_ID_PREFIX}phone`

export function getMobileAudioSession(): MobileAudioSession | null {
  return null
}

export function parseMobileAudioDeviceId(deviceId?: string | null): MobileAudioSelection {
  if (!deviceId || deviceId === 'default') return { kind: 'system' }
  if (deviceId === PHONE_ID) return { kind: 'phone' }
  if (!deviceId.startsWith(NATIVE_ID_PREFIX)) throw new Error('mobile_audio_legacy_device_unavailable')
  return { kind: 'device', id: deviceId.slice(NATIVE_ID_PREFIX.length) }
}

export function mobileAudioSelectionToDeviceId(selection: MobileAudioSelection): string | null {
  if (selection.kind === 'system') return null
  return selection.kind === 'phone' ? PHONE_ID : NATIVE_ID_PREFIX + selection.id
}

// Playback and input routes

export function createMobileTtsPlayback(_options?: { observeProgress?: boolean }): MobileTtsPlayback | null {
  return null
}

export function isAndroidInputRouteId(deviceId?: string | null): boolean {
  return deviceId?.startsWith('android-input:') ?? false
}

export async function getNativeInputRouteSources(_phoneLabel: string): Promise<AudioDeviceOption[] | null> {
  return null
}

/** The microphone request of the page; phones with input routes apply the route around it. */
export async function openMicrophoneWithInputRoute(
  constraints: MediaStreamConstraints,
): Promise<MediaStream> {
  return await navigator.mediaDevices.getUserMedia(constraints)
}

export async function reusePhoneInputRoute(
  _stream: MediaStream,
  _currentId: string | null,
  _wantedId: string | null,
): Promise<boolean> {
  return false
}

// Operation diagnostics

export function beginAudioOperation(
  _name: string,
  _state: AudioOperationState,
): AudioOperationRecord | undefined {
  return undefined
}

export function finishAudioOperation(
  _record: AudioOperationRecord | undefined,
  _state: AudioOperationState,
  _failure?: unknown,
): void {}

export function resetAudioOperationRecorders(): void {}

export async function runObservedAudioOperation<T>(
  _name: string,
  _readState: () => AudioOperationState,
  body: (record?: AudioOperationRecord) => Promise<T>,
): Promise<T> {
  return await body()
}

// Broadcast of an iPhone's internal audio

const broadcast = { active: shallowRef(false), startPending: shallowRef(false) }

export const iosBroadcastActive: Readonly<Ref<boolean>> = readonly(broadcast.active)
export const iosBroadcastStartPending: Readonly<Ref<boolean>> = readonly(broadcast.startPending)

export class IosAppAudioBroadcastCancelledError extends Error {
  override readonly name = 'IosAppAudioBroadcastCancelledError'
  /** The microphone went on running through the cancelled start. */
  keptMicrophone = false

  constructor() {
    super(t('uiText.iosAudioCancelled'))
  }
}

export function isIosAppAudioCaptureSupported(): boolean {
  return false
}

export async function startIosBroadcast(): Promise<void> {
  throw new Error(t('uiText.iosAudioUnsupported'))
}

export function cancelIosBroadcastStart(): boolean {
  return false
}

export async function abortIosBroadcastStart(): Promise<void> {}

export async function presentIosBroadcastPicker(): Promise<boolean> {
  return false
}

export async function finishIosBroadcast(
  _message: string,
  _options?: { waitForFinish?: boolean },
): Promise<boolean> {
  return false
}

export async function stopIosBroadcast(): Promise<void> {}

export function onIosAppAudioLevel(_listener: (level: number) => void): () => void {
  return () => {}
}

// Snapshots for diagnostics

export async function reportIosAudioSnapshot(
  _phase: string,
  _options?: IosAudioSnapshotOptions,
): Promise<void> {}

export async function reportAndroidAudioInputDiagnostic(
  _kind: 'devices' | 'capture_ready' | 'operation',
  _inputs: readonly AudioDeviceOption[],
  _track?: MediaStreamTrack,
  _requestedId?: string | null,
): Promise<void> {}

export async function reportAndroidAudioOperation(
  _operation: string,
  _options?: { track?: MediaStreamTrack; requestedId?: string | null },
): Promise<void> {}

export async function reportAndroidBluetoothAudioState(_event: {
  state: number
  previousState: number
}): Promise<void> {}

export function createAndroidStartFailureRecorder(): AndroidStartFailureRecorder {
  return { recordState() {}, attach() {} }
}

export function takeAndroidStartFailureSnapshot(_error: unknown): { android_start_failure?: string } {
  return {}
}
