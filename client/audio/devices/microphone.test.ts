import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import { createMicrophoneOpener, planMicrophoneCandidates, type MicrophoneOpener } from './microphone'

const getUserMedia = vi.fn<(constraints: MediaStreamConstraints) => Promise<MediaStream>>()
/**
 * copyError hands back its second argument, so the tests see the mapped error itself.
 */
const evidence = { note: vi.fn(), rememberError: vi.fn(), copyError: <T>(_from: unknown, to: T): T => to }
let state: CaptureState
let opener: MicrophoneOpener
let refreshLists: () => Promise<never[]>

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia }, userAgent: 'Linux', onLine: true })
  // A reset also drops queued one-time results, which would otherwise leak into the next test.
  getUserMedia.mockReset()
  state = createCaptureState()
  // The opener calls this through an arrow function, so a test can replace it after the opener was
  // made.
  refreshLists = async () => []
  opener = createMicrophoneOpener(state, {
    lists: { getMicrophoneSources: () => refreshLists(), getSpeakerSources: async () => [] },
    evidence,
    buildAudioDiagnosticSnapshot: () => ({}),
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const failure = (name: string): DOMException => new DOMException('no', name)
const requestedIds = (): unknown[] =>
  getUserMedia.mock.calls.map(([{ audio }]) => (audio as MediaTrackConstraints).deviceId)

it.each([
  [
    'a device, fallback allowed',
    'B',
    'default',
    true,
    ['B selected', 'default default_fallback', '- default_fallback'],
  ],
  ['a device alone', 'B', 'default', false, ['B selected']],
  ['no device in a browser', null, 'default', true, ['default default', '- default']],
  ['no device elsewhere', null, undefined, true, ['- default']],
])('tries for %s', (_name, requested, platformDefault, fallback, expected) => {
  // The dash shows a candidate without an id, which leaves the choice of device to the platform.
  const candidates = planMicrophoneCandidates(requested, platformDefault, fallback)
  expect(candidates.map(({ deviceId = '-', mode }) => `${deviceId} ${mode}`)).toEqual(expected)
})

describe('opening', () => {
  it('asks a busy device three times, then takes the default and forgets the choice', async () => {
    // The listed default supplies the id for the fourth request; with an empty list that request
    // would carry no id.
    state.microphoneSources = [{ deviceId: 'default', label: 'Default' }]
    state.currentMicrophoneId = 'B'
    const stream = fakeStream()
    for (let i = 0; i < 3; i++) getUserMedia.mockRejectedValueOnce(failure('NotReadableError'))
    getUserMedia.mockResolvedValueOnce(stream)

    const opening = opener.acquireMicrophoneStream({ deviceId: 'B' })
    // The first retry is due at 500 ms, so 499 ms still show one call and one more millisecond
    // brings the second. The next 1000 ms bring the third, and the default follows without a wait.
    await vi.advanceTimersByTimeAsync(499)
    expect(getUserMedia).toHaveBeenCalledTimes(1)
    await vi.advanceTimersByTimeAsync(1)
    expect(getUserMedia).toHaveBeenCalledTimes(2)
    await vi.advanceTimersByTimeAsync(1000)
    expect(await opening).toBe(stream)
    expect(requestedIds()).toEqual([{ exact: 'B' }, { exact: 'B' }, { exact: 'B' }, { exact: 'default' }])
    expect(state.currentMicrophoneId).toBeNull()
  })

  it('leaves a newer choice as it is when the default takes the place of an older one', async () => {
    state.currentMicrophoneId = 'B'
    // The choice changes while the request for 'B' is pending. NotFoundError is not retried, so
    // the fallback comes next, and it must not clear 'C'.
    getUserMedia.mockImplementationOnce(async () => {
      state.currentMicrophoneId = 'C'
      throw failure('NotFoundError')
    })
    getUserMedia.mockResolvedValueOnce(fakeStream())
    await opener.acquireMicrophoneStream({ deviceId: 'B' })
    expect(state.currentMicrophoneId).toBe('C')
  })

  it.each([
    ['NotAllowedError', 'Click the icon in the address bar'],
    ['NotAllowedError', 'enable microphone permission in system settings', 'Permission denied by system'],
    ['NotFoundError', 'No available microphone found'],
    ['OverconstrainedError', 'Failed to get microphone audio stream'],
  ])('keeps the name of a %s under the text for the user: %s', async (name, text, message = 'no') => {
    // Rejects every call, so the single call checked below shows that these errors are neither
    // retried nor followed by another device.
    getUserMedia.mockRejectedValue(new DOMException(message, name))
    const opening = opener.acquireMicrophoneStream({ deviceId: 'B', allowDefaultFallback: false })
    await expect(opening).rejects.toMatchObject({ name, message: expect.stringContaining(text) })
    expect(getUserMedia).toHaveBeenCalledOnce()
  })

  it('stops a stream that arrives after the cancellation', async () => {
    const controller = new AbortController()
    const stream = fakeStream()
    // Aborting inside the request and still returning a stream plays the case where the browser
    // answers too late. The stream must be stopped, since the caller never receives it.
    getUserMedia.mockImplementation(async () => {
      controller.abort()
      return stream
    })
    await expect(opener.acquireMicrophoneStream({ signal: controller.signal })).rejects.toThrow(
      'microphone_capture_cancelled',
    )
    expect(stream.active).toBe(false)
  })

  it('opens though the lists can not be read', async () => {
    // A failed refresh is only logged by the opener, because the microphone is already open by
    // then.
    refreshLists = () => Promise.reject(new Error('no lists'))
    getUserMedia.mockResolvedValue(fakeStream())
    expect((await opener.acquireMicrophoneStream({})).active).toBe(true)
  })
})
