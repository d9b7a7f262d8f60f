/** Waits until a flurry of device changes is over, then has one of them handled at a time. */
import type { NativeCapture } from '../phone/nativeCapture'
import { phoneAudioPort } from '../phone/port'
import { startAudioDeviceListener, type AudioDeviceChangeEvent } from '../devices/audioDeviceListener'
import type { MicrophoneChoice } from '../devices/microphoneChoice'
import { isActiveStreamInvalid, type CaptureState } from '../state'

const MIN_WAIT_MS = 300
const SPACING_MS = 500
const RETRY_MS = 300

/** A notice that says nothing of its direction may be about an input. */
const isInputChange = ({ isInput, isOutput }: AudioDeviceChangeEvent): boolean =>
  isInput === true || isOutput !== true

export interface ChangeWatchNeeds {
  microphoneChoice: Pick<MicrophoneChoice, 'findWanted'>
  handleAudioDeviceChange(notice: AudioDeviceChangeEvent): Promise<void>
  nativeCapture: Pick<NativeCapture, 'subscribeNativeMobileCapture'>
}

export function createDeviceChangeWatch(
  state: CaptureState,
  { microphoneChoice, handleAudioDeviceChange, nativeCapture }: ChangeWatchNeeds,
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

    const devices = await readDevices()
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
    if (devices) {
      const ids = { input: sign(devices, 'audioinput'), output: sign(devices, 'audiooutput') }
      if (wasDeferred && isKnownAlready(notice, ids) && isMicrophoneInOrder(devices)) {
        console.debug('[AudioStream] device change was seen already')
        return
      }
      if (isInputChange(notice)) seen.input = ids.input
      seen.output = ids.output
    }
    lastHandledAt = performance.now()
    await handleAudioDeviceChange(notice)
  }

  /** The operation that held the lock has seen the same devices. */
  const isKnownAlready = (notice: AudioDeviceChangeEvent, ids: typeof seen): boolean =>
    ids.output === seen.output && (!isInputChange(notice) || ids.input === seen.input)

  /** A device that was gone for a moment leaves the same devices, but a dead capture or another microphone. */
  function isMicrophoneInOrder(devices: MediaDeviceInfo[]): boolean {
    if (!state.microphoneEnabled) return true
    const inputs = devices.filter(({ kind }) => kind === 'audioinput')
    const isRightOne = microphoneChoice.findWanted(inputs) === state.currentMicrophoneId
    return isRightOne && !isActiveStreamInvalid(state)
  }

  return async function startDeviceChangeWatch(): Promise<void> {
    nativeCapture.subscribeNativeMobileCapture()
    // The phone's session reports its routes itself.
    if (phoneAudioPort.getMobileAudioSession()) return
    await startAudioDeviceListener(receive)
  }
}

async function readDevices(): Promise<MediaDeviceInfo[] | null> {
  try {
    return await navigator.mediaDevices.enumerateDevices()
  } catch (error) {
    console.debug('[AudioStream] devices could not be compared:', error)
    return null
  }
}

const sign = (devices: MediaDeviceInfo[], kind: MediaDeviceKind): string =>
  devices
    .filter((device) => device.kind === kind)
    .map(({ deviceId }) => deviceId)
    .sort()
    .join('\n')
