/** The phone's picture-in-picture. The system draws it; a failure never reaches the caller. */
import {
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  type PhoneListenerHandle,
  phonePlugin,
} from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import type { PipEntry, PipTextDisplayMode } from '@shared/desktop/floatingWindow'

export interface NativeTranscriptState {
  /** The phone may open the picture by itself when the user leaves the application. */
  autoEnterEnabled: boolean
  translationActive: boolean
  textDisplayMode: PipTextDisplayMode
  fontSizeSp: number
  entries: PipEntry[]
}

export interface PipLifecycleEvent {
  /** `will_start`, `did_start`, `did_stop`, and others that nobody acts on. */
  phase: string
  appActive: boolean
}

interface PipPlugin {
  syncPictureInPictureState(state: NativeTranscriptState): Promise<{ supported?: boolean }>
  enterPictureInPicture(): Promise<{ entered?: boolean }>
  addListener(
    event: 'pictureInPictureStateChanged',
    listener: (event: PipLifecycleEvent) => void,
  ): Promise<PhoneListenerHandle>
}

const pluginFor = (feature: Parameters<typeof isNativeFeatureSupported>[0]): PipPlugin | null =>
  isNativeFeatureSupported(feature) ? phonePlugin<PipPlugin>(PHONE_PLUGIN.rovaraDir) : null

/** Gives whether the device can show the picture. */
export async function syncNativePipState(state: NativeTranscriptState): Promise<boolean> {
  try {
    return (await pluginFor(NATIVE_FEATURE.IOS_PIP)?.syncPictureInPictureState(state))?.supported === true
  } catch (error) {
    console.error('[pip] Failed to sync PiP state:', error)
    return false
  }
}

export async function enterNativePip(): Promise<boolean> {
  try {
    return (await pluginFor(NATIVE_FEATURE.IOS_PIP)?.enterPictureInPicture())?.entered === true
  } catch (error) {
    console.error('[pip] Failed to enter PiP:', error)
    return false
  }
}

export async function subscribeToPipLifecycle(
  listener: (event: PipLifecycleEvent) => void,
): Promise<PhoneListenerHandle | undefined> {
  try {
    await useVersionStore().initVersionInfo()
    const plugin = pluginFor(NATIVE_FEATURE.IOS_PIP_LIFECYCLE_EVENTS)
    return await plugin?.addListener('pictureInPictureStateChanged', listener)
  } catch (error) {
    console.error('[pip] Failed to initialize native capabilities for PiP lifecycle:', error)
    return undefined
  }
}
