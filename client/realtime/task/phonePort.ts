/**
 * What a task does on phones only. There the sound of the phone itself can come from a broadcast
 * extension, which also holds the connection to the service. Everywhere else the defaults do nothing.
 */
import { definePort } from '@/core/port'
import { taskError, TransErrorType } from '../notices/transError'
import type { WebsocketClient } from '../line'
import type { WallClockSampler } from './clock'
import type { StopTaskOptions } from './types'

export interface PhoneSession {
  action: 'start' | 'resume'
  url: string
  data: object
  /** What the extension needs to record the task by itself. */
  recording: object | null
}

export interface PhoneTaskAudioPort {
  /** The extension's messages reach the task's handlers through its own socket client. */
  attach(socket: Pick<WebsocketClient, 'dispatchMessage' | 'notifyConnectionClosed'>): void
  /** The task's sound comes, or would come, from the extension. */
  usesInternalAudio(): boolean
  /** The running task is held by the extension. */
  isActive(): boolean
  /** The extension captures just now, so this device must stay silent. */
  isBroadcasting(): boolean
  /** Gives up a broadcast that the user was asked for; false when one is still pending afterwards. */
  abortPendingStart(): Promise<boolean>
  /** Ends a broadcast that an earlier life of the application left behind. */
  reconcileColdLaunch(): Promise<boolean>
  startBroadcastWhenNeeded(): Promise<void>
  /** Whether this start or resume uses the extension; throws when the extension should run and doesn't. */
  resolveUsesExtension(): boolean
  /** Hands the connection over; resolves when the service confirmed that the task runs. */
  openSession(session: PhoneSession): Promise<void>
  /** Ends the connection, also one that is still being opened. The phone's sound stays chosen. */
  closeSession(): void
  pause(): Promise<void>
  /** Whether the service confirmed the stop. */
  stop(options?: StopTaskOptions): Promise<boolean>
  send(action: string, data: object): Promise<void>
  /** Back to the microphone after a failed start or resume. Never rejects. */
  rollBack(): Promise<void>
  /** Forgets the session at once, after a sign-out for example. */
  forget(): void
  finishBroadcast(message: string): Promise<void>
  probe(signal: AbortSignal): Promise<boolean>
  /** Counts a task's time where the system freezes timers in the background; null elsewhere. */
  createClockSampler(): WallClockSampler | null
  switchSource(target: 'internal' | 'microphone', microphoneDeviceId?: string | null): Promise<void>
}

export const phoneTaskAudioPort = definePort<PhoneTaskAudioPort>({
  attach: () => {},
  usesInternalAudio: () => false,
  isActive: () => false,
  isBroadcasting: () => false,
  abortPendingStart: async () => true,
  reconcileColdLaunch: async () => false,
  startBroadcastWhenNeeded: async () => {},
  resolveUsesExtension: () => false,
  openSession: async () => {},
  closeSession: () => {},
  pause: async () => {},
  stop: async () => false,
  send: async () => {},
  rollBack: async () => {},
  forget: () => {},
  finishBroadcast: async () => {},
  probe: async () => false,
  createClockSampler: () => null,
  switchSource: async () => {
    throw taskError(TransErrorType.STATE_ERROR, 'transRecord.operationTooFast')
  },
})
