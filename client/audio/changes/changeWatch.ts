/** Waits until a flurry of device changes is over, then has one of them handled at a time. */
import type { NativeCapture } from '../phone/nativeCapture'
import { phoneAudioPort } from '../phone/port'
import { startAudioDeviceListener, type AudioDeviceChangeEvent } from '../devices/audioDeviceListener'
import type { DeviceLists } from '../devices/deviceLists'
import type { MicrophoneChoice } from '../devices/microphoneChoice'
import { isActiveStreamInvalid, type CaptureState } from '../state'

const MIN_WAIT_MS = 300
const SPACING_MS = 500
const RETRY_MS = 300

/** A notice that says nothing of its direction may be about an input. */
const isInputChange = ({ isInput, isOutput }: AudioDeviceChangeEvent): boolean =>
  isInput === true || isOutput !== true

export interface ChangeWatchNeeds {
  lists: Pick<DeviceLists, 'getMicrophoneSources'>
  microphoneChoice: Pick<MicrophoneChoice, 'findWanted'>
  handleAudioDeviceChange(notice: AudioDeviceChangeEvent): Promise<void>
  nativeCapture: Pick<NativeCapture, 'subscribeNativeMobileCapture'>
}

export function createDeviceChangeWatch(
  state: CaptureState,
  { lists, microphoneChoice, handleAudioDeviceChange, nativeCapture }: ChangeWatchNeeds,
) {
  let pending: AudioDeviceChangeEvent | null = null
  let pendingInput = false
  let deferredByLock = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastHandledAt = 0
  const seen: { input?: string; output?: string } = {}
  /** The microphone that the last handled change should have opened, though another one serves now. */
  let unopenedId: string | null | undefined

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

    const [devices] = await Promise.all([
      readDevices(),
      // A failure is reported there, and the list from before has to do.
      wasDeferred && lists.getMicrophoneSources().catch(() => null),
    ])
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
      if (wasDeferred && isKnownAlready(notice, ids) && isMicrophoneInOrder()) {
        console.debug('[AudioStream] device change was seen already')
        return
      }
      if (isInputChange(notice)) seen.input = ids.input
      seen.output = ids.output
    }
    lastHandledAt = performance.now()
    await handleAudioDeviceChange(notice)
    const wantedId = findWantedMicrophone()
    unopenedId = wantedId === state.currentMicrophoneId ? undefined : wantedId
  }

  /** The operation that held the lock has seen the same devices. */
  const isKnownAlready = (notice: AudioDeviceChangeEvent, ids: typeof seen): boolean =>
    ids.output === seen.output && (!isInputChange(notice) || ids.input === seen.input)

  /** Phones number their inputs otherwise than the page does, so only the store's own list will do. */
  const findWantedMicrophone = (): string | null => microphoneChoice.findWanted(state.microphoneSources)

  /**
   * A device that was gone for a moment leaves the same devices, but a dead capture or another microphone.
   * One that is there and doesn't open is left alone: each try silences the one that serves.
   */
  function isMicrophoneInOrder(): boolean {
    if (!state.microphoneEnabled) return true
    const wantedId = findWantedMicrophone()
    const isRightOne = wantedId === state.currentMicrophoneId || wantedId === unopenedId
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
