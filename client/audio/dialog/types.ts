import type { AudioDeviceOption } from '../types'

/** A call, whose sound the dialog then rules instead of the live task's. */
export interface CallSound {
  readonly micMuted: boolean
  /** Empty or "default" for the system's default, like every device id in here. */
  readonly inputDeviceId: string
  readonly inputUnavailable: boolean
  /** 0 to 100. */
  readonly inputLevel: number
  readonly outputDeviceId: string
  /** The chosen output failed: nothing is played. */
  readonly outputBlocked: boolean
  /** The output that a change is on its way to. */
  readonly pendingOutput: string | null
  readonly outputLevel: number
  setMicMuted(muted: boolean): void
  switchMicrophone(deviceId: string): Promise<unknown>
  /** The page itself captures, not the phone shell. */
  usesWebMicrophone(): boolean
  supportsOutputSelection(): boolean
  setOutputDevice(deviceId: string): Promise<unknown>
}

/** Devices of somebody who sets up a call: the dialog shows them and only tells what was chosen. */
export interface SetupMicrophones {
  selected: string
  devices: readonly AudioDeviceOption[]
  speakers: readonly AudioDeviceOption[]
  /** 0 to 100. */
  level: number
}

export interface SourceDialogProps {
  callRuntime?: CallSound | undefined
  setupMicrophones?: SetupMicrophones | undefined
  allowSystemAudio: boolean
  visible: boolean
}
