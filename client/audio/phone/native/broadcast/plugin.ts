/** The phone's plugin for its own sound: a broadcast extension that captures it and talks to the service. */
import {
  isIosApp,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  phonePlugin,
  type PhoneListenerHandle,
} from '@/core/platform'
import { t, type MessageKey } from '@/locales'
import { keyedError } from '../../../failures'
import { broadcast } from '../../broadcastState'

export interface IosAppAudioStatus {
  broadcasting?: boolean
  heartbeatFresh?: boolean
  /** App and extension reach their shared storage. */
  appGroupAvailable?: boolean
  supportsDeferredCaptureHandoff?: boolean
  /** Events of the extension that were lost so far. */
  eventQueueDroppedCount?: number
}

export interface IosRealtimeSessionOptions {
  recording?: object
  websocketUrl: string
  initialAction: 'start' | 'resume'
  payload: object
}

export interface IosAppAudioPlugin {
  getStatus(): Promise<IosAppAudioStatus>
  presentBroadcastPicker(options?: { keepCaptureUntilStarted: boolean }): Promise<unknown>
  /** Tells whether the extension had the microphone's place already. */
  cancelBroadcastStart(): Promise<{ handedOff?: boolean }>
  configureRealtimeSession(options: IosRealtimeSessionOptions): Promise<unknown>
  clearRealtimeSession(): Promise<unknown>
  sendControl(control: { action: string; payload?: object }): Promise<unknown>
  addListener(
    event: 'broadcastStateChanged',
    listener: (state: { broadcasting: boolean; eventQueueDroppedCount?: number }) => void,
  ): Promise<PhoneListenerHandle>
  addListener(
    event: 'realtimeMessage',
    listener: (message: { messageJson: string }) => void,
  ): Promise<PhoneListenerHandle>
}

/** Says what happened in the user's language, to whoever shows it. */
export const broadcastFailure = (key: MessageKey): Error => keyedError(key, t(key))

export const iosAppAudio = (): IosAppAudioPlugin | null =>
  isIosApp() ? phonePlugin<IosAppAudioPlugin>('IosAppAudio') : null

export const isIosAppAudioCaptureSupported = (): boolean =>
  iosAppAudio() !== null && isNativeFeatureSupported(NATIVE_FEATURE.IOS_APP_AUDIO_CAPTURE)

export const isRunning = ({ broadcasting, heartbeatFresh }: IosAppAudioStatus): boolean =>
  broadcasting === true || heartbeatFresh === true

/** Asks the phone, and takes over what it says. */
export async function readBroadcastStatus(plugin: IosAppAudioPlugin): Promise<IosAppAudioStatus> {
  const status = await plugin.getStatus()
  broadcast.active.value = isRunning(status)
  return status
}
