/*
 * Opens microphone streams on a test Android phone and checks which input route the phone is told
 * to use, and when. The page's capture is a mock that hands out fake streams, while routes and
 * readiness come from the phone's audio device. The code under test keeps one route coordinator
 * for the whole module, so what a test leaves open would carry over into the next. Streams are
 * therefore collected and stopped after each test. Since timers are faked, queued route changes
 * run only when a test lets time or pending promises proceed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { NATIVE_FEATURE } from '@/core/platform'
import { fakeStream } from '../../../testing/fakeStream'
import { installPhone, type PhoneInTest, removePhone } from '../../testing'
import { getNativeInputRouteSources, openMicrophoneWithInputRoute, reusePhoneInputRoute } from './inputRoutes'

const PHONE = 'android-input:phone'
const HEADSET = 'android-input:bt'
const getUserMedia = vi.fn<(constraints: MediaStreamConstraints) => Promise<MediaStream>>()
let phone: PhoneInTest
let streams: MediaStream[] = []

const open = (deviceId?: string): Promise<MediaStream> =>
  openMicrophoneWithInputRoute({
    audio: { echoCancellation: true, ...(deviceId && { deviceId: { exact: deviceId } }) },
  })
/**
 * Releasing a route is queued when a track stops, so its effect shows only after pending promises
 * have run.
 */
const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.useFakeTimers()
  phone = installPhone('android', [NATIVE_FEATURE.ANDROID_INPUT_ROUTES])
  getUserMedia.mockReset().mockImplementation(async () => {
    const stream = fakeStream()
    streams.push(stream)
    return stream
  })
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
})
afterEach(async () => {
  // Must come before the phone is removed: the coordinator gives its route back through that
  // phone, and forgets its streams this way.
  for (const track of streams.flatMap((stream) => stream.getTracks())) track.stop()
  await settle()
  streams = []
  removePhone(phone)
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('applies the route around the capture, and takes it back after the last stream', async () => {
  const first = await open(HEADSET)
  // The route's id is kept from the page's capture; the other constraints pass through.
  expect(getUserMedia).toHaveBeenCalledExactlyOnceWith({ audio: { echoCancellation: true } })
  const second = await open(HEADSET)
  // A second stream may share the headset's route, but not ask for another one while the first is
  // open.
  await expect(open(PHONE)).rejects.toMatchObject({
    name: 'AudioRouteError',
    message: 'Another microphone capture is using a different route',
  })
  first.getAudioTracks()[0]?.stop()
  await settle()
  // One stream still uses the route, so it stays.
  expect(phone.audioDevice.route).toBe(HEADSET)
  second.getAudioTracks()[0]?.stop()
  await settle()
  expect(phone.audioDevice.callsOf('applyInputRoute').at(-1)).toEqual({ id: null, waitForCaptureStop: true })
  await open(PHONE)
  expect(phone.audioDevice.route).toBe(PHONE)
})

it('gives up on a route that never becomes ready, and leaves no stream and no route', async () => {
  phone.audioDevice.isReady = false
  const failure = expect(open(HEADSET)).rejects.toThrow('Microphone route did not become ready')
  // 15 checks with pauses of 200 ms take exactly these 3000 ms.
  await vi.advanceTimersByTimeAsync(3000)
  await failure
  expect(phone.audioDevice.callsOf('isInputRouteReady')).toHaveLength(15)
  expect([streams[0]?.active, phone.audioDevice.route]).toEqual([false, null])
})

it('captures all the same on a phone that can’t take its route back', async () => {
  const [track] = (await open(HEADSET)).getAudioTracks()
  // Taking the route back fails after the stop, which is only logged. The next open must neither
  // stumble over that failure nor need a route of its own, as it names no device.
  for (let time = 0; time < 2; time++) phone.audioDevice.refuse('applyInputRoute', new Error('no route'))
  track?.stop()
  await settle()
  expect((await open()).active).toBe(true)
})

it('leaves ordinary devices to the page, and refuses routes where there are none', async () => {
  await open('some-device')
  expect(getUserMedia.mock.calls[0]?.[0]).toEqual({
    audio: { echoCancellation: true, deviceId: { exact: 'some-device' } },
  })
  // An ordinary device id goes to the page unchanged, without a single call to the phone's audio
  // device.
  expect(phone.audioDevice.calls).toEqual([])
  // Without the capability the same headset id can't be served, and the error has the name that a
  // missing device has in the browser.
  phone.rovaraDir.capabilities = {}
  await expect(open(HEADSET)).rejects.toMatchObject({
    name: 'NotFoundError',
    message: 'Native input route unavailable',
  })
  expect(await getNativeInputRouteSources('Phone')).toBeNull()
})

it('lists the routes by what they are', async () => {
  phone.audioDevice.routes = [
    { id: PHONE, kind: 'phone' },
    { id: HEADSET, kind: 'bluetooth' },
    { id: 'android-input:jack', kind: 'wired' },
  ]
  const sources = await getNativeInputRouteSources('Phone microphone')
  // The unnamed default entry comes first, ahead of what the phone lists.
  expect(sources?.map(({ deviceId, label }) => [deviceId, label])).toEqual([
    ['default', ''],
    [PHONE, 'Phone microphone'],
    [HEADSET, 'Bluetooth headset'],
    ['android-input:jack', 'Wired headset'],
  ])
})

it('moves an open stream to the phone microphone while no headset is there', async () => {
  const stream = await open()
  phone.audioDevice.route = PHONE
  expect(await reusePhoneInputRoute(stream, null, PHONE)).toBe(true)
  // Refused because the stream is on the phone's route by now, so null is no longer its current
  // one.
  expect(await reusePhoneInputRoute(stream, null, PHONE)).toBe(false)
  // A stream that wasn't opened through the coordinator is refused as well.
  expect(await reusePhoneInputRoute(fakeStream(), PHONE, null)).toBe(false)
  phone.audioDevice.routes.push({ id: HEADSET, kind: 'bluetooth' })
  expect(await reusePhoneInputRoute(stream, PHONE, null)).toBe(false)
  // Only the first request reached the phone, and without waiting for the capture to stop, since
  // the stream goes on.
  expect(phone.audioDevice.callsOf('applyInputRoute')).toEqual([{ id: PHONE, waitForCaptureStop: false }])
})
