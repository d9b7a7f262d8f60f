/*
 * Drives the idle microphone against a fake toggle that writes its outcome into the shared state,
 * as the code under test decides by that state. The tests then compare the recorded calls, with
 * their reasons, or the state that is left. They cover hiding and showing the page, an overlap of
 * both, and pages that block the microphone under different owner keys.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import { createIdleMicrophone, type IdleMicrophone } from './idleMicrophone'

// On neither a phone nor a tablet the release for the background returns at once, and these tests
// would see no calls.
vi.mock('@/core/platform', async (original) => ({ ...(await original<object>()), isMobile: () => true }))

let state: CaptureState
let idle: IdleMicrophone
const toggleMicrophone = vi.fn(async (enable: boolean, deviceId?: string | null) => {
  state.microphoneEnabled = enable
  state.currentMicrophoneId = deviceId ?? null
})
/**
 * Keeps the first, second and fifth argument; the save options and the flag between them are not
 * compared.
 */
const calls = (): unknown[] =>
  toggleMicrophone.mock.calls.map(([enable, id, , , reason]: unknown[]) => [enable, id, reason])

beforeEach(() => {
  vi.clearAllMocks()
  state = createCaptureState()
  Object.assign(state, { microphoneEnabled: true, currentMicrophoneId: 'mine', deviceState: 'READY' })
  idle = createIdleMicrophone(state, { toggleMicrophone, lifetime: () => new AbortController().signal })
})

it('closes the microphone of a hidden page and opens the same one again', async () => {
  await idle.releaseMicrophoneForBackground()
  await idle.restoreMicrophoneForForeground()
  // The first restore has cleared the remembered microphone, so this one must add no call.
  await idle.restoreMicrophoneForForeground()
  expect(calls()).toEqual([
    [false, null, 'background_release'],
    [true, 'mine', 'foreground_restore'],
  ])
})

it('opens the microphone again for a page that was hidden while it was being reopened', async () => {
  await idle.releaseMicrophoneForBackground()
  let open!: () => void
  // The state says "on" while the call still hangs. The release that follows therefore finds an
  // open microphone and remembers it anew.
  toggleMicrophone.mockImplementationOnce(async (_enable, deviceId) => {
    Object.assign(state, { microphoneEnabled: true, currentMicrophoneId: deviceId ?? null })
    await new Promise<void>((resolve) => (open = resolve))
  })
  const reopening = idle.restoreMicrophoneForForeground()
  const hiding = idle.releaseMicrophoneForBackground()
  open()
  await Promise.all([reopening, hiding])
  await idle.restoreMicrophoneForForeground()
  // The hanging restore ended after the release, and must not have erased what that one
  // remembered.
  expect(calls().at(-1)).toEqual([true, 'mine', 'foreground_restore'])
})

describe('pages that only play', () => {
  it('give the microphone of the phone mode back when the last of them has left', async () => {
    await idle.setIdleMicrophoneRecoveryBlocked(true, 'phone')
    await idle.setIdleMicrophoneRecoveryBlocked(true)
    await idle.setIdleMicrophoneRecoveryBlocked(true)
    await idle.setIdleMicrophoneRecoveryBlocked(false, 'phone')
    // The second owner finds the microphone closed already, its repeat changes nothing, and the
    // phone's leaving is not enough while the page still blocks.
    expect(calls()).toEqual([[false, null, 'viewer_release']])
    await idle.setIdleMicrophoneRecoveryBlocked(false)
    expect(calls()).toHaveLength(2)
    expect(state).toMatchObject({ microphoneEnabled: true, currentMicrophoneId: 'mine' })
  })

  it('restore nothing for a viewer page, nor when told not to', async () => {
    // Without the phone key no microphone is remembered, so unblocking has nothing to open.
    await idle.setIdleMicrophoneRecoveryBlocked(true)
    await idle.setIdleMicrophoneRecoveryBlocked(false)
    expect(state.microphoneEnabled).toBe(false)

    state.microphoneEnabled = true
    await idle.setIdleMicrophoneRecoveryBlocked(true, 'phone')
    await idle.setIdleMicrophoneRecoveryBlocked(false, 'phone', false)
    expect(state.microphoneEnabled).toBe(false)
  })

  it('never take the microphone from a recording', async () => {
    // Any recording state but idle ends the blocking before the toggle.
    state.recordingState = 'RECORDING'
    await idle.setIdleMicrophoneRecoveryBlocked(true)
    expect(state.microphoneEnabled).toBe(true)
  })
})
