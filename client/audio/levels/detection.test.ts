/*
 * Drives system audio detection with fake timers and a mocked level tap, so a test sets the level
 * through a variable and moves the ten-second window by hand. Results arrive through the window
 * event; the listener mock returns the event's detail, which lets the assertions inspect it as a
 * return value.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import {
  SYSTEM_AUDIO_DETECTION_EVENT,
  createSystemAudioDetection,
  type SystemAudioDetection,
} from './detection'

let level: number
// `level` is read at each call, so a test can change the sound in the middle of a window.
vi.mock('./levelTap', () => ({ tapLevel: () => ({ read: () => level, release: () => {} }) }))

const onResult = vi.fn((event: Event) => (event as CustomEvent).detail as unknown)
let state: CaptureState
let detection: SystemAudioDetection

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  level = 0
  window.addEventListener(SYSTEM_AUDIO_DETECTION_EVENT, onResult)
  state = createCaptureState()
  state.systemEnabled = true
  state.currentSystemAudioSourceType = 'web-tab'
  state.lastValidSystemStream = fakeStream()
  detection = createSystemAudioDetection(state, {
    graph: { getOrCreateAudioContext: () => ({}) as AudioContext },
    describeVolumes: () => ({}),
    buildAudioDiagnosticSnapshot: () => ({}),
  })
})
afterEach(() => {
  window.removeEventListener(SYSTEM_AUDIO_DETECTION_EVENT, onResult)
  delete window.desktopAPI
  vi.useRealTimers()
})

it('tells after ten seconds of silence what to check', async () => {
  window.desktopAPI = { platform: 'darwin' }
  detection.startSystemAudioDetection()
  // The clone is held here because the end of the window sets the state field to null.
  const clone = state.detectionSystemStream!
  await vi.advanceTimersByTimeAsync(10_000)

  expect(onResult).toHaveReturnedWith({
    hasAudio: false,
    sourceType: 'web-tab',
    suggestion: expect.stringMatching(/^1\. .*\n2\. .*\n3\. .*\n4\. .*macOS/),
    showMacSystemAudioPermissionSettingsAction: true,
  })
  // The clone must be stopped while the original stream stays active for the capture.
  expect([clone.active, state.lastValidSystemStream!.active, state.isSystemDetecting]).toEqual([
    false,
    true,
    false,
  ])
})

it('notices sound at once, and says so at the end', async () => {
  detection.startSystemAudioDetection()
  level = 6
  await vi.advanceTimersByTimeAsync(100)
  // One reading of 6, above the threshold of 5, is enough: later silence doesn't take the finding
  // back.
  level = 0
  expect(state.systemAudioDetected).toBe(true)
  expect(onResult).not.toHaveBeenCalled()
  // 100 + 9900 ms completes the window.
  await vi.advanceTimersByTimeAsync(9900)
  expect(onResult).toHaveReturnedWith(expect.objectContaining({ hasAudio: true, suggestion: '' }))
})

it('says nothing when it is stopped, and opens nothing by itself', async () => {
  detection.startSystemAudioDetection()
  await vi.advanceTimersByTimeAsync(5000)
  detection.stopSystemAudioDetection()
  // Without a live stream the second start returns before it clones or sets a timer, so even 20
  // seconds bring no result.
  state.lastValidSystemStream = null
  detection.startSystemAudioDetection()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(onResult).not.toHaveBeenCalled()
  expect(state.detectionSystemStream).toBeNull()
})
