/** Waits until a flurry of device changes is over, then has one of them handled at a time. */
import { phoneAudioPort } from '../phone/port'
import { startAudioDeviceListener, type AudioDeviceChangeEvent } from '../devices/audioDeviceListener'
import type { StreamRecovery } from '../health/recovery'
import type { CaptureState } from '../state'

const MIN_WAIT_MS = 300
const SPACING_MS = 500
const RETRY_MS = 300

/** A notice that says nothing of its direction may be about an input. */
export const isInputChange = ({ isInput, isOutput }: AudioDeviceChangeEvent): boolean =>
  isInput === true || isOutput !== true

export interface ChangeWatchNeeds {
  recovery: Pick<StreamRecovery, 'isActiveStreamInvalid'>
  handleAudioDeviceChange(notice: AudioDeviceChangeEvent): Promise<void>
  subscribeNativeMobileCapture(): unknown
}

export function createDeviceChangeWatch(
  state: CaptureState,
  { recovery, handleAudioDeviceChange, subscribeNativeMobileCapture }: ChangeWatchNeeds,
) {
  let pending: AudioDeviceChangeEvent | null = null
  let pendingInput = false
  let deferredByLock = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastHandledAt = 0
  const seen: { input?: string; output?: string } = {}

  function schedule(ms: number): void {
    clearTimeout(timer)
    timer = setTimeout(() => void handlePending(), ms)
  }

  function receive(notice: AudioDeviceChangeEvent): void {
    console.info('[AudioStream] device change:', notice.changeType, notice.deviceType)
    pending = notice
    pendingInput ||= isInputChange(notice)
    deferredByLock ||= state.deviceChangeLock
    const sinceLast = lastHandledAt ? performance.now() - lastHandledAt : SPACING_MS
    schedule(Math.max(MIN_WAIT_MS, SPACING_MS - sinceLast))
  }

  async function handlePending(): Promise<void> {
    if (!pending) return
    if (state.deviceChangeLock) {
      deferredByLock = true
      schedule(RETRY_MS)
      return
    }
    const notice = pendingInput ? { ...pending, isInput: true } : pending
    const wasDeferred = deferredByLock
    pending = null
    pendingInput = false
    deferredByLock = false

    const ids = await readSignatures()
    if (state.deviceChangeLock) {
      // Whoever took the lock meanwhile may change what this notice is about.
      pendingInput ||= isInputChange(notice)
      deferredByLock = true
      if (!pending) {
        pending = notice
        schedule(RETRY_MS)
      }
      return
    }
    if (ids) {
      if (wasDeferred && isKnownAlready(notice, ids)) {
        console.debug('[AudioStream] device change was seen already')
        return
      }
      if (isInputChange(notice)) seen.input = ids.input
      seen.output = ids.output
    }
    lastHandledAt = performance.now()
    await handleAudioDeviceChange(notice)
  }

  /** The operation that held the lock has seen the same devices, and capture is well. */
  function isKnownAlready(notice: AudioDeviceChangeEvent, ids: DeviceSignatures): boolean {
    if (ids.output !== seen.output) return false
    if (!isInputChange(notice)) return true
    return ids.input === seen.input && !(state.microphoneEnabled && recovery.isActiveStreamInvalid())
  }

  return async function startDeviceChangeWatch(): Promise<void> {
    subscribeNativeMobileCapture()
    // The phone's session reports its routes itself.
    if (phoneAudioPort.getMobileAudioSession()) return
    await startAudioDeviceListener(receive)
  }
}

interface DeviceSignatures {
  input: string
  output: string
}

async function readSignatures(): Promise<DeviceSignatures | null> {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices()
    const sign = (kind: MediaDeviceKind): string =>
      devices
        .filter((device) => device.kind === kind)
        .map(({ deviceId }) => deviceId)
        .sort()
        .join('\n')
    return { input: sign('audioinput'), output: sign('audiooutput') }
  } catch (error) {
    console.debug('[AudioStream] devices could not be compared:', error)
    return null
  }
}
