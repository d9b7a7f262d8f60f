/*
 * Runs the sample recorder against a fake media recorder, a fake stream and connected ports, first
 * in the browser and then with a phone's plugin. The main concern is what remains after a
 * recording ends: an open microphone, an unreleased claim or a running timer. Each test gets a
 * recorder in an effect scope of its own, so that removing the owner can be tested like any other
 * ending. Fake timers make the longest length reachable at once and let pending timers be counted.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { type MobileAudioSession, type NativeCloneEvent, phoneAudioPort } from '@/audio'
import { FakeStream } from '@/audio/testing/fakeStream'
import { connectPort } from '@/core/port'
import { localRecordingsPort } from '@/realtime/task'
import { useVoiceCloneRecorder, type VoiceCloneRecorder } from './useVoiceCloneRecorder'

/**
 * Imitates the order that the capture relies on: the state changes at once, while the last slice
 * and then the stop event follow in a microtask.
 */
class FakeRecorder extends EventTarget {
  static isTypeSupported = (): boolean => true
  state = 'inactive'
  start(): void {
    this.state = 'recording'
  }
  stop(): void {
    this.state = 'inactive'
    queueMicrotask(() => {
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['sound']) }))
      this.dispatchEvent(new Event('stop'))
    })
  }
}

let scope: EffectScope
let recorder: VoiceCloneRecorder
let stream: FakeStream
let microphone: { resolve(): void; reject(error: unknown): void }
/**
 * Goes up with each claim and down with each release, so 0 at the end shows that they balance, and
 * a double release would show as -1.
 */
let claims: number

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
  vi.stubGlobal('MediaRecorder', FakeRecorder)
  // getUserMedia only has to exist for the check of support; the stream itself comes from the port
  // below.
  vi.stubGlobal('navigator', { userAgent: '', mediaDevices: { getUserMedia() {} } })
  stream = new FakeStream()
  // The microphone opens only when a test settles this promise, which leaves room to act while it
  // is still pending.
  const answered = new Promise<void>((resolve, reject) => (microphone = { resolve, reject }))
  claims = 0
  connectPort(localRecordingsPort, { claimClone: async () => claims++, releaseClone: () => void claims-- })
  connectPort(phoneAudioPort, {
    getMobileAudioSession: () => null,
    openMicrophoneWithInputRoute: () => answered.then(() => stream as unknown as MediaStream),
  })
  scope = effectScope()
  recorder = scope.run(() => useVoiceCloneRecorder())!
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const heldOpen = () => ({ microphone: stream.active, claims, timers: vi.getTimerCount() })
const NOTHING = { microphone: false, claims: 0, timers: 0 }

// Each row is one way to leave a running recording, with the state and the error it must end in.
// Two stops at once must share one ending, and a discard during a stop must win over the sample.
it.each<[string, () => unknown, string, string]>([
  ['a stop', () => Promise.all([recorder.stopRecording(), recorder.stopRecording()]), 'recorded', ''],
  ['the longest length', () => vi.advanceTimersByTimeAsync(60_000), 'recorded', ''],
  ['a discard', () => recorder.discardRecording(), 'idle', ''],
  [
    'a discard during the stop',
    () => Promise.all([recorder.stopRecording(), recorder.discardRecording()]),
    'idle',
    '',
  ],
  ['an unplugged microphone', () => stream.tracks[0]!.happen('ended'), 'idle', 'input_unavailable'],
  ['the removal of its owner', () => scope.stop(), 'idle', ''],
])('holds nothing open after %s', async (_name, leave, state, error) => {
  // Settled beforehand, so that the start below doesn't hang.
  microphone.resolve()
  expect(await recorder.startRecording()).toBe(true)
  await leave()
  expect(heldOpen()).toEqual(NOTHING)
  expect([recorder.state.value, recorder.error.value]).toEqual([state, error])
  // The fake recorder's single slice, "sound", has five bytes.
  expect(recorder.recordedBlob.value?.size).toBe(state === 'recorded' ? 5 : undefined)
})

it('takes the default microphone while the chosen one is unplugged', async () => {
  // Fails only when a device id is asked for, so the first call throws and the second, without an
  // id, succeeds.
  const open = vi.fn(async ({ audio }: MediaStreamConstraints) => {
    if (typeof audio === 'object' && audio.deviceId) throw new DOMException('Gone', 'OverconstrainedError')
    return stream as unknown as MediaStream
  })
  connectPort(phoneAudioPort, { openMicrophoneWithInputRoute: open })
  expect(await recorder.startRecording('away')).toBe(true)
  expect(open).toHaveBeenCalledTimes(2)
})

it('closes a microphone that opens after the user has left', async () => {
  const started = recorder.startRecording()
  // Lets pending microtasks run, so that the start gets as far as waiting for the microphone.
  await vi.advanceTimersByTimeAsync(0)
  // A second start is refused while the first is still pending.
  expect(await recorder.startRecording()).toBe(false)
  recorder.discardRecording()
  microphone.resolve()
  expect(await started).toBe(false)
  expect(heldOpen()).toEqual(NOTHING)
  // Leaving is the user's own choice and must not show as an error.
  expect(recorder.error.value).toBe('')
})

// A refusal is recognised by the name of a DOMException as well as by a `code` field on a plain
// object.
it.each([
  [new DOMException('No', 'NotAllowedError'), 'permission_denied'],
  [{ code: 'permission_denied' }, 'permission_denied'],
  [new DOMException('None', 'NotFoundError'), 'input_unavailable'],
])('tells a refusal from a missing microphone (%#)', async (failure, error) => {
  const started = recorder.startRecording()
  await vi.advanceTimersByTimeAsync(0)
  microphone.reject(failure)
  expect(await started).toBe(false)
  // A failed start must also give its claim back.
  expect([recorder.error.value, claims]).toEqual([error, 0])
})

describe('on a phone', () => {
  const stopClone = vi.fn<(id: string, discard: boolean) => Promise<unknown>>()
  let tell: (event: Partial<NativeCloneEvent>) => void

  beforeEach(async () => {
    // Taken from startClone, because the recorder draws the id itself and ignores events that
    // carry another.
    let cloneId = ''
    stopClone.mockReset().mockResolvedValue({ wavBase64: btoa('RIFF'), durationSeconds: 12 })
    const phone = {
      session: async () => ({ startClone: async (id: string) => void (cloneId = id), stopClone }),
      subscribeClone(listener: typeof tell) {
        // The event is spread last, so that a test can replace the id.
        tell = (event) => listener({ cloneId, ...event })
        // After unsubscribing, further events go nowhere.
        return () => (tell = () => {})
      },
    }
    connectPort(phoneAudioPort, { getMobileAudioSession: () => phone as unknown as MobileAudioSession })
    await recorder.startRecording()
  })

  it("shows the plugin's level and keeps its file", async () => {
    tell({ level: 50 })
    // The failure of another capture must not end this one.
    tell({ cloneId: 'another', state: 'failed' })
    expect(recorder.volumeLevel.value).toBe(0.5)
    await recorder.stopRecording()
    // Exactly one call, which keeps the sample: the clean-up after a stop must not discard it as
    // well.
    expect(stopClone.mock.calls).toEqual([[expect.any(String), false]])
    expect([await recorder.recordedBlob.value?.text(), recorder.durationMs.value]).toEqual(['RIFF', 12_000])
  })

  it('has a failed capture thrown away', () => {
    tell({ state: 'failed' })
    // Checked without any wait, so the discard has to be asked for in the same tick as the
    // failure.
    expect(stopClone.mock.calls).toEqual([[expect.any(String), true]])
    expect([recorder.state.value, recorder.error.value, claims]).toEqual(['idle', 'input_unavailable', 0])
  })
})
