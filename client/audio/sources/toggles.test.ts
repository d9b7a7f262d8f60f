/*
 * Runs the toggles with a real capture state and real microphone wishes, but with a scripted
 * switch in place of the one that opens devices. The script takes one outcome per switch from a
 * list and calls commit or rollBack accordingly. Tests then compare the sequence of switches with
 * the microphone state that is left. Since the scripted switch writes no state itself, what is
 * found there comes from the toggles and the wishes.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import { createMicrophoneWishes } from './microphoneWishes'
import type { SwitchRequest } from './switchRequest'
import { createSourceToggles, type SourceToggles } from './toggles'

let state: CaptureState
let toggles: SourceToggles
/** Names of the errors of the next switches; an empty name succeeds. */
let failures: string[]
const save = vi.fn()
let onSwitch: () => void
/**
 * Calls are counted before the body runs, so the first switch bears number 1. The number in the
 * message lets a test tell which of several failures reached the caller.
 */
const switchAudioSource = vi.fn(async (request: SwitchRequest) => {
  // Taken before onSwitch, which may start another switch that takes the next outcome. An
  // exhausted list gives undefined, which succeeds.
  const name = failures.shift()
  onSwitch()
  if (name) {
    const error = new DOMException(`${name} of switch ${switchAudioSource.mock.calls.length}`, name)
    // Rolled back before the throw, so that the toggles' own catch blocks already see the restored
    // state.
    request.rollBack?.(error)
    throw error
  }
  request.commit?.()
  return null
})
const switches = (): string[] =>
  switchAudioSource.mock.calls.map(([{ useMicrophone, deviceId }]) =>
    useMicrophone ? (deviceId ?? 'default') : 'off',
  )
const microphone = (): unknown[] => [state.microphoneEnabled, state.currentMicrophoneId]

beforeEach(() => {
  // Clears the recorded calls, from which the switch numbers are counted, but keeps the
  // implementation of the scripted switch.
  vi.clearAllMocks()
  failures = []
  onSwitch = () => {}
  state = createCaptureState()
  // Each test starts with A running, so choosing B takes two switches: off, then B.
  Object.assign(state, { microphoneEnabled: true, currentMicrophoneId: 'A' })
  toggles = createSourceToggles(state, {
    evidence: { note: vi.fn() },
    lists: { getSpeakerBindingForMicrophoneDevice: () => null },
    release: { releaseAllAudioSources: vi.fn() },
    share: { withShare: (use) => use(), abandonPicker: vi.fn() },
    switchAudioSource,
    microphoneChoice: { save },
    microphoneWishes: createMicrophoneWishes(state),
    selectSpeaker: vi.fn(),
    // Keeps the speaker out of these tests: a chosen microphone moves none along.
    supportsWebSpeakerSinkSwitch: () => false,
    whenSystemAudioIsKnown: async () => {},
    lifetime: () => new AbortController().signal,
  })
})

describe('turning the microphone on', () => {
  it('closes another device first, and saves the choice', async () => {
    await toggles.toggleMicrophone(true, 'B')
    expect([switches(), microphone()]).toEqual([
      ['off', 'B'],
      [true, 'B'],
    ])
    expect(save).toHaveBeenCalledExactlyOnceWith('B')
  })

  // Closing A succeeds and opening B fails. A transient error leaves B wanted, while a refusal
  // turns the microphone off.
  it.each([
    ['NotReadableError', [true, 'B']],
    ['NotAllowedError', [false, null]],
  ])('after a %s leaves it at %j', async (name, expected) => {
    failures = ['', name]
    await expect(toggles.toggleMicrophone(true, 'B')).rejects.toMatchObject({ name })
    expect(microphone()).toEqual(expected)
    expect(save).not.toHaveBeenCalled()
  })

  it.each([
    ['while the microphone before closes', 1, ''],
    ['while the new one opens', 2, ''],
    ['before the new one is refused', 2, 'NotAllowedError'],
  ])('gives way to a switch-off that comes %s', async (_when, count, outcome) => {
    // Outcomes are cut to the switches up to the interruption, so the switch-off itself finds none
    // left and succeeds.
    failures = ['', outcome].slice(0, count)
    let switchingOff: Promise<void> | undefined
    onSwitch = () => {
      // The switch-off raises the count past this number, so it does not trigger itself again.
      if (switchAudioSource.mock.calls.length === count) switchingOff = toggles.toggleMicrophone(false)
    }
    await toggles.selectMicrophone('B')
    await switchingOff
    expect([switches().at(-1), microphone()]).toEqual(['off', [false, null]])
  })

  it('ends quietly when it is aborted', async () => {
    const controller = new AbortController()
    switchAudioSource.mockImplementationOnce(async () => {
      controller.abort()
      throw new Error('late')
    })
    // A is already running, so there is no closing switch, and the one call counted below is the
    // opening that aborts. The second toggle returns before it touches anything.
    await toggles.toggleMicrophone(true, 'A', { signal: controller.signal })
    await toggles.toggleSystem(true, { signal: controller.signal })
    expect([switchAudioSource.mock.calls.length, state.systemEnabled]).toEqual([1, false])
  })
})

it('marks a microphone that could not be closed as on', async () => {
  failures = ['Error']
  await expect(toggles.toggleMicrophone(false)).rejects.toThrow()
  expect(microphone()).toEqual([true, null])
})

describe('choosing a microphone', () => {
  const broken = 'NotFoundError'
  // In the first row A closes, B fails and A opens again, yet the choice still fails, because B
  // was what was asked for. No second off appears, since the failure of B has already left the
  // microphone off.
  it.each([
    ['the one before', ['', broken, ''], 'fails', ['off', 'B', 'A'], [true, 'A']],
    ['the default', ['', broken, broken, ''], 'default_fallback', ['off', 'B', 'A', 'default'], [true, null]],
    ['none', ['', broken, broken, broken], 'fails', ['off', 'B', 'A', 'default'], [false, null]],
  ])('falls back to %s', async (_name, outcomes, result, tried, end) => {
    failures = outcomes
    const answer = await toggles.selectMicrophone('B').catch((error: Error) => {
      expect(error.message).toBe('NotFoundError of switch 2')
      return 'fails'
    })
    expect(answer).toBe(result)
    expect([switches(), microphone()]).toEqual([tried, end])
    // Nobody chose what took its place.
    expect(save).not.toHaveBeenCalled()
  })

  it('is refused while another choice runs', async () => {
    // Not awaited: the call marks the selection as running before its first await, so the next one
    // is refused at once.
    const first = toggles.selectMicrophone('B')
    await expect(toggles.selectMicrophone('C')).rejects.toThrow('Microphone toggle failed')
    expect(await first).toBe('selected')
    expect(microphone()).toEqual([true, 'B'])
  })
})

it('takes a failed computer sound back, and asks an old macOS nothing', async () => {
  failures = ['NotAllowedError']
  await expect(toggles.toggleSystem(true)).rejects.toThrow()
  expect([state.systemEnabled, ...microphone()]).toEqual([false, true, 'A'])
  // The second switch restores the microphone alone, with the computer's sound already taken back.
  expect(switchAudioSource.mock.lastCall![0]).toMatchObject({ useMicrophone: true, useSystem: false })

  window.desktopAPI = { platform: 'darwin' }
  state.systemAudioAvailable = false
  await expect(toggles.toggleSystem(true)).rejects.toThrow('macOS system audio capture is unavailable')
  // Still the two switches from before: the Mac was refused ahead of any switch.
  expect(switchAudioSource).toHaveBeenCalledTimes(2)
  delete window.desktopAPI
})
