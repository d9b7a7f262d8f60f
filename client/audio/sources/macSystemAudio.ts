/*
 * Captures the Mac's system sound by starting the shell's relay, finding its input device by label
 * and opening that as a microphone stream. A flag in the shared state tells whether a relay runs,
 * and a promise remembers the last stop. A start waits for that promise and ends its own relay if
 * a later step fails.
 */
import { sleep } from '@shared/util/time'
import { desktopApi } from '@/core/platform'
import { normalizeDeviceLabel } from '../devices/labels'
import { keyedError } from '../failures'
import type { CaptureState } from '../state'
import { stopStream } from '../streams'

/**
 * Ten rounds with a pause of 150 ms after each give the device about 1.5 seconds, plus the time
 * the lookups take.
 */
const FIND_ROUNDS = 10
const FIND_PAUSE_MS = 150

/** On macOS the shell relays the system's sound, without the client's own, to an input device. */
export interface MacSystemAudio {
  startMacExcludingSelfSystemCapture(): Promise<MediaStream>
  stopMacExcludingSelfSystemCapture(): void
}

export function createMacSystemAudio(state: CaptureState): MacSystemAudio {
  let ending: Promise<void> = Promise.resolve()

  /** The next start waits for this, so that a late stop can't end it. */
  function endRelay(): Promise<void> {
    if (state.macExcludedSystemAudioActive) {
      // Cleared before the stop is sent, so a second call doesn't send another one but waits for
      // the same promise.
      state.macExcludedSystemAudioActive = false
      ending = stopRelay()
    }
    return ending
  }

  async function startMacExcludingSelfSystemCapture(): Promise<MediaStream> {
    const api = desktopApi()
    if (!api?.startMacSystemAudioCaptureExcludingSelf) {
      throw new Error('macOS excluded system audio capture is unavailable')
    }
    await endRelay()
    try {
      const { deviceName } = await api.startMacSystemAudioCaptureExcludingSelf()
      // Set as soon as the shell has started, so that a failure in the steps below makes endRelay
      // stop the relay. If the shell's start itself fails, the flag is still false and no stop is
      // sent.
      state.macExcludedSystemAudioActive = true
      const input = await findAudioInputByLabel(deviceName)
      if (!input?.deviceId) {
        throw keyedError('uiText.audioInputDeviceNotFound', 'relay input not found', { device: deviceName })
      }
      const stream = await navigator.mediaDevices.getUserMedia({
        audio: {
          deviceId: { exact: input.deviceId },
          channelCount: 1,
          echoCancellation: false,
          noiseSuppression: false,
          autoGainControl: false,
        },
        video: false,
      })
      console.info('[AudioStream] macOS system audio from', input.label)
      return stream
    } catch (error) {
      await endRelay()
      throw error
    }
  }

  return {
    startMacExcludingSelfSystemCapture,
    stopMacExcludingSelfSystemCapture: () => void endRelay(),
  }
}

async function stopRelay(): Promise<void> {
  try {
    // A failure is caught here, so the promise kept in `ending` doesn't reject and can't block the
    // next start.
    await desktopApi()?.stopMacSystemAudioCaptureExcludingSelf?.()
  } catch (error) {
    console.warn('[AudioStream] macOS system audio relay did not stop:', error)
  }
}

/** The relay's device needs a moment to appear. An equal label wins over one that contains it. */
export async function findAudioInputByLabel(label: string): Promise<MediaDeviceInfo | null> {
  const wanted = normalizeDeviceLabel(label)
  for (let round = 0; round < FIND_ROUNDS; round++) {
    await ensureAudioInputLabels()
    const inputs = await listInputs()
    // With the normalized labels "relay 2" and "relay" in that order, a search for "relay" takes
    // the second; a test for containment alone would take the first.
    const found =
      inputs.find((input) => normalizeDeviceLabel(input.label) === wanted) ??
      inputs.find((input) => normalizeDeviceLabel(input.label).includes(wanted))
    if (found) return found
    await sleep(FIND_PAUSE_MS)
  }
  return null
}

/** Labels stay hidden until the page had a microphone once. */
async function ensureAudioInputLabels(): Promise<void> {
  if ((await listInputs()).some(({ label }) => label)) return
  // Opened just to reveal the labels and stopped at once. If the user refuses, the rejection ends
  // the search, and the start above stops its relay.
  stopStream(await navigator.mediaDevices.getUserMedia({ audio: true }))
}

async function listInputs(): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.filter(({ kind }) => kind === 'audioinput')
}
