/*
 * Runs the whole session, from createMobileAudioSession down to the plugin calls, against a fake
 * phone with fake timers. Each test gets a new phone and a new session, and some open further ones
 * midway. The tests steer the fake by holding back the answer of a native method, letting it fail,
 * or emitting events, and then read the recorded calls and what the subscribers heard. Where an
 * order matters, a call is held, other work is started behind it, and the answer is released last.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { NATIVE_FEATURE } from '@/core/platform'
import type { MobileAudioCaptureFrame, MobileAudioSession } from '../../types'
import { installPhone, type PhoneInTest, removePhone } from '../../testing'
import { encodeBinaryMessage } from '../../../../../local/phone/binaryChannel'
import { nativeError } from '../../../../../local/phone/fakePlugin'
import { createMobileAudioSession } from './mobileSession'

let phone: PhoneInTest
let audio: MobileAudioSession
const listener = (): void => {}

/**
 * Replaces both the phone and the session, so one test can go through several phones. The session
 * must be new too, because it keeps the outcome of its first opening.
 */
function open(platform: 'ios' | 'android' = 'ios'): void {
  if (phone) removePhone(phone)
  phone = installPhone(platform, [NATIVE_FEATURE.IOS_CALL_STREAM_PLAYBACK])
  audio = createMobileAudioSession(phone.mobileAudio)
}

/** Everything that was queued so far gets its turn. */
const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(0)
/**
 * Counts the starts that reached the phone, so a start that was refused earlier doesn't show up
 * here.
 */
const started = (): number => phone.mobileAudio.callsOf('startCapture').length

function hearFrames(): MobileAudioCaptureFrame[] {
  const frames: MobileAudioCaptureFrame[] = []
  audio.subscribe({ capture: (frame) => frames.push(frame), route() {}, state() {} })
  return frames
}

beforeEach(() => {
  vi.useFakeTimers()
  open()
})
afterEach(() => {
  removePhone(phone)
  vi.useRealTimers()
})

describe('opening', () => {
  it('refuses another protocol for good, and leaves nothing behind', async () => {
    phone.mobileAudio.capabilities.protocolVersion = 2
    await expect(audio.session()).rejects.toThrow('mobile_audio_protocol_mismatch')
    // The phone would agree now, but the session keeps its rejected opening. That is why the
    // second call fails alike and the capabilities were read just once.
    phone.mobileAudio.capabilities.protocolVersion = 1
    await expect(audio.useMicrophone(null)).rejects.toThrow('mobile_audio_protocol_mismatch')
    expect(phone.mobileAudio.callsOf('getCapabilities')).toHaveLength(1)

    open()
    // The phone still claims to have session options but lacks the method for them, which counts
    // as a mismatch as well.
    phone.mobileAudio.setSessionOptions = undefined
    await expect(audio.session()).rejects.toThrow('mobile_audio_protocol_mismatch')

    open()
    phone.mobileAudio.capabilities.binaryPcm = true
    // The opening halts at its first listener. By then the binary channel is bound, so the failure
    // has something to undo.
    const released = phone.mobileAudio.hold('addListener')
    const opening = audio.session()
    await settle()
    phone.mobileAudio.refuse('addListener', new Error('no events'))
    released()
    await expect(opening).rejects.toThrow('no events')
    // Both the listeners and the handler of the binary channel must be gone after an opening that
    // failed halfway.
    expect([phone.mobileAudio.listenerCount(), phone.channel.onmessage]).toEqual([0, null])
  })

  it('gives up on a binary channel that never agrees', async () => {
    phone.mobileAudio.capabilities.binaryPcm = true
    phone.channel.agrees = false
    // The expectation is attached before the clock moves, or the rejection would come while nobody
    // handles it.
    const opening = expect(audio.session()).rejects.toThrow('mobile_audio_binary_unavailable')
    await vi.advanceTimersByTimeAsync(3000)
    await opening
    expect(phone.channel.onmessage).toBeNull()
  })
})

describe('frames', () => {
  it('come as events: bad ones are acknowledged like all others, and dropped', async () => {
    const frames = hearFrames()
    await audio.useMicrophone(null)
    phone.mobileAudio.speak(1)
    // Each entry spoils one field. 24,000 is a known rate, but not that of this capture. The 4094
    // bytes make 2047 samples, one short of a frame, and their 5460 characters still pass the
    // limit on length. The text of 5468 characters exceeds that limit of 5464.
    const bad: Record<string, unknown>[] = [
      { sequence: 0 },
      { sequence: 1.5 },
      { captureId: 'another' },
      { sampleRate: 24_000 },
      { sampleRate: 8000 },
      { channels: 2 },
      { capturedAt: Number.NaN },
      { pcmBase64: btoa('x'.repeat(4094)) },
      { pcmBase64: 'no base64!' },
      { pcmBase64: 'A'.repeat(5468) },
    ]
    for (const fields of bad) phone.mobileAudio.speak(2, fields)
    // An event without any fields is acknowledged too, with both of them undefined.
    phone.mobileAudio.emit('capture', null)
    phone.mobileAudio.speak(3)
    // The fake numbers its frames itself: the first is 0, the ten bad ones use up 1 to 10, and the
    // last is 11.
    expect(frames.map(({ sequence }) => sequence)).toEqual([0, bad.length + 1])
    // One good frame, ten bad ones, the null and another good one make 13.
    expect(phone.mobileAudio.callsOf('acknowledgeCapture')).toHaveLength(bad.length + 3)
  })

  it('come as binary messages, one or two in each', async () => {
    phone.mobileAudio.capabilities.binaryPcm = true
    const heard: [number, number, number | undefined][] = []
    audio.subscribe({
      capture: ({ sequence, capturedAt }, samples) => heard.push([sequence, capturedAt, samples[0]]),
      route() {},
      state() {},
    })
    await audio.useMicrophone(null)
    const captureId = phone.mobileAudio.capture!.captureId
    const frameOf = (value: number): Int16Array => new Int16Array(2048).fill(value)
    // The sequence is that of the last frame in the message: 9 with two frames stands for 8 and 9.
    const say = (sequence: number, ...values: number[]): void =>
      phone.channel.deliver(
        encodeBinaryMessage({ captureId, sequence, capturedAt: 1000, frames: values.map(frameOf) }),
      )
    say(7, 7)
    say(9, 8, 9)
    // The same message once more. Nothing of it may be heard twice.
    say(9, 8, 9)
    // The phone batched anew: its first half is known already.
    say(10, 9, 10)
    // The time of a message belongs to its first half, and the second half comes 2048 samples or
    // 128 ms later. So 9 and 10 both bear 1128, each being the second half of its own message.
    expect(heard).toEqual([
      [7, 1000, 7],
      [8, 1000, 8],
      [9, 1128, 9],
      [10, 1128, 10],
    ])
    // One acknowledgement covers both frames of a double message. The first thing that the channel
    // heard is no acknowledgement and is left out.
    expect(phone.channel.heard.slice(1, 3)).toEqual([
      { kind: 'ack', captureId, sequences: [7] },
      { kind: 'ack', captureId, sequences: [8, 9] },
    ])
  })

  it('stop at once with the capture', async () => {
    const frames = hearFrames()
    await audio.useMicrophone(null)
    // The phone has not yet confirmed the stop when the frame comes, so the frame must be dropped
    // on this side.
    const answer = phone.mobileAudio.hold('stopCapture')
    void audio.stopMicrophone()
    await settle()
    phone.mobileAudio.speak(1)
    answer()
    await settle()
    expect(frames).toEqual([])
  })
})

describe('the microphone', () => {
  it('belongs to one owner, who may change the device while it runs', async () => {
    await audio.useMicrophone('mobile-native:phone')
    await audio.useMicrophone('mobile-native:7')
    // The second use found its own capture running, and changed the device instead of starting
    // again.
    expect(phone.mobileAudio.callsOf('selectDevice')).toEqual([{ selection: { kind: 'device', id: '7' } }])
    await expect(audio.useMicrophone(null, undefined, listener)).rejects.toThrow('mobile_audio_capture_busy')
    // A stop with a listener that doesn't own the capture does nothing, and the capture of the
    // tasks goes on.
    await audio.stopMicrophone(undefined, () => {})
    expect([started(), phone.mobileAudio.capture !== null]).toEqual([1, true])

    await audio.stopMicrophone()
    await audio.useMicrophone(null, undefined, listener)
    // Recovery is for the capture without a listener. While a call owns the microphone it is
    // refused, even though a capture runs.
    await expect(audio.recoverMicrophone(null)).rejects.toThrow('capture_owner_released')
    await expect(audio.useMicrophone('default')).rejects.toThrow('mobile_audio_capture_busy')
    expect(started()).toBe(2)
  })

  it('never opens for a listener that was released while it waited', async () => {
    // The first start occupies the queue, so the second is still waiting when its listener is
    // released.
    const answer = phone.mobileAudio.hold('startCapture')
    const first = audio.useMicrophone(null)
    const waiting = audio.useMicrophone(null, undefined, listener)
    const stopped = audio.stopMicrophone(undefined, listener)
    const failure = expect(waiting).rejects.toThrow('capture_owner_released')
    answer()
    await Promise.all([first, failure, stopped])
    // The waiting start failed at its turn, before it reached the phone.
    expect(started()).toBe(1)
  })

  it('is closed again when its start was cancelled or failed', async () => {
    const phoneSession = await audio.session()
    const answer = phone.mobileAudio.hold('startCapture')
    const running = expect(phoneSession.startCapture({ kind: 'system' })).rejects.toThrow('cancelled')
    const queued = expect(phoneSession.startCapture({ kind: 'phone' })).rejects.toThrow('cancelled')
    await settle()
    // Stopping makes both starts outdated, the one that the phone is working on and the one behind
    // it. The first is closed again after its answer, the second doesn't reach the phone.
    const stopped = phoneSession.stopCapture()
    answer()
    await Promise.all([running, queued, stopped])
    expect([started(), phone.mobileAudio.capture]).toEqual([1, null])

    phone.mobileAudio.refuse('startCapture', nativeError('permission_denied'))
    await expect(audio.useMicrophone(null)).rejects.toMatchObject({ code: 'permission_denied' })
    // The failed start took its wish for the microphone back, so the combined options fall back to
    // plain playback.
    expect(phone.mobileAudio.callsOf('setSessionOptions').at(-1)).toEqual({
      mode: 'playback',
      backgroundAllowed: false,
    })
    // A failed start must not leave the session busy.
    await audio.useMicrophone(null)
    expect(phone.mobileAudio.capture).not.toBeNull()
  })

  it('tells a preview its level until the preview is cancelled', async () => {
    const levels: number[] = []
    const frames = hearFrames()
    const preview = new AbortController()
    // The phone doesn't list this device, so the preview falls back to the default one, which the
    // phone gets as the system selection.
    await audio.previewMicrophone('mobile-native:gone', preview.signal, (level) => levels.push(level))
    phone.mobileAudio.speak(1, { level: 140 })
    preview.abort()
    phone.mobileAudio.speak(1)
    await settle()
    // The level 140 is cut to 100, and the frame after the cancellation reports none. Subscribers
    // hear no frames, because a preview owns its capture.
    expect([levels, frames, phone.mobileAudio.capture]).toEqual([[100], [], null])
    expect(phone.mobileAudio.callsOf('startCapture')).toEqual([
      expect.objectContaining({ selection: { kind: 'system' }, previewOnly: true }),
    ])

    const late = new AbortController()
    const opening = audio.previewMicrophone(null, late.signal, () => {})
    // Cancelled while the devices are still being asked for, so the microphone isn't opened at
    // all.
    late.abort()
    await opening
    expect(phone.mobileAudio.capture).toBeNull()
  })
})

it('combines what the features need of the phone', async () => {
  const usage = (): unknown => phone.mobileAudio.callsOf('setSessionOptions').at(-1)
  await audio.setUsage('viewer', { mode: 'playback', backgroundAllowed: true })
  await audio.useMicrophone(null)
  // The microphone asks for duplex without background, the viewer for background without duplex.
  // The phone gets both.
  expect(usage()).toEqual({ mode: 'duplex', backgroundAllowed: true })
  await audio.setUsage('viewer', null)
  expect(usage()).toEqual({ mode: 'duplex', backgroundAllowed: false })
})

it('allows a call into the background before its capture, on Android after it', async () => {
  const order = (): string[] =>
    phone.mobileAudio.calls
      .map(({ method }) => method)
      .filter((method) => method === 'startCapture' || method === 'setSessionOptions')
  await audio.useMicrophone(null, undefined, listener)
  expect(order()).toEqual(['setSessionOptions', 'startCapture'])
  open('android')
  await audio.useMicrophone(null, undefined, listener)
  // On Android the background is allowed once the microphone runs, and the same two calls come in
  // reverse.
  expect(order()).toEqual(['startCapture', 'setSessionOptions'])
})

it('plays the sound of a call only into the capture that it belongs to', async () => {
  // Without a capture there is no output.
  expect(audio.createCallOutput(listener)).toBeNull()
  await audio.useMicrophone(null, undefined, listener)
  const output = audio.createCallOutput(listener)!
  const chunk = { format: 'pcm16', audio: 'AAAA' } as const
  expect(await output.append(chunk, 1)).toEqual({ played: true })
  // Ends the current stream and takes a new number, so what is appended later belongs to a later
  // stream.
  await output.stop()
  await output.append(chunk, 0.5)
  const [before, after] = phone.mobileAudio.callsOf('appendCallAudio') as { stream: number }[]
  expect(phone.mobileAudio.callsOf('controlCallAudio')).toEqual([
    { captureId: phone.mobileAudio.capture?.captureId, stream: before?.stream, stop: true },
  ])
  expect(after?.stream).toBeGreaterThan(before!.stream)

  await audio.stopMicrophone(undefined, listener)
  await audio.useMicrophone(null)
  // The old output stays bound to the ended capture. It doesn't play into the next one, and the
  // phone isn't even asked.
  expect(await output.append(chunk, 1)).toEqual({ played: false })
  expect(phone.mobileAudio.callsOf('appendCallAudio')).toHaveLength(2)
})

it('passes events of the phone on, except old routes and states of other captures', async () => {
  const route = vi.fn()
  const state = vi.fn()
  audio.subscribe({ capture() {}, route, state })
  await audio.useMicrophone(null)
  // The repeated 3 and the late 2 are dropped, as a route must have a higher revision than the one
  // before.
  for (const revision of [3, 3, 2, 4]) phone.mobileAudio.emit('route', { revision })
  expect(route.mock.calls.map(([event]) => event.revision)).toEqual([3, 4])
  phone.mobileAudio.emit('state', { state: 'failed', captureId: 'another' })
  phone.mobileAudio.emit('state', { state: 'ready', captureId: phone.mobileAudio.capture!.captureId })
  // A state that names no capture concerns the phone as a whole and passes.
  phone.mobileAudio.emit('state', { state: 'interrupted' })
  expect(state.mock.calls.map(([event]) => event.state)).toEqual(['ready', 'interrupted'])
})

it('describes the native call that everything waits for', async () => {
  expect(audio.getPendingOperationDiagnostic()).toEqual({ phase: 'uninitialized', opening_age_ms: 0 })
  await audio.session()
  const answer = phone.mobileAudio.hold('setSessionOptions')
  const starting = audio.useMicrophone(null)
  await settle()
  // Asks for the devices while the options are still being set, and is the one call that waits in
  // the queue.
  const listing = audio.sources('Phone')
  await vi.advanceTimersByTimeAsync(400)
  // The options were invoked without waiting, and the clock has moved by 400 ms since.
  expect(audio.getPendingOperationDiagnostic()).toEqual({
    phase: 'invoked',
    method: 'setSessionOptions',
    queued_count: 1,
    queue_wait_ms: 0,
    invoked_age_ms: 400,
  })
  answer()
  await starting
  expect((await listing).map(({ deviceId, label }) => [deviceId, label])).toEqual([
    ['mobile-native:phone', 'Phone'],
    ['mobile-native:7', 'Buds'],
  ])
})

it('fails what still waits when the session is closed, and releases the phone', async () => {
  const phoneSession = await audio.session()
  const answer = phone.mobileAudio.hold('getDevices')
  const listing = phoneSession.getDevices()
  // This call waits behind the held one. It fails when its turn comes after closing, whereas the
  // listing, which the phone already works on, still gets its answer.
  const waiting = expect(phoneSession.inspectAudio('')).rejects.toThrow('mobile_audio_session_closed')
  await settle()
  const closing = phoneSession.close()
  answer()
  await Promise.all([listing, waiting, closing])
  // Closing removes the listeners as well as releasing the phone.
  expect([phone.mobileAudio.callsOf('release').length, phone.mobileAudio.listenerCount()]).toEqual([1, 0])
})
