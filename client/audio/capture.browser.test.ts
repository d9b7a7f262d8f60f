/*
 * Runs the audio store in a real browser with made-up devices that play tones, and judges it by
 * the samples that come out. The two microphones differ in loudness, so the measured level tells
 * which of them is heard. All tests share one store, so each begins with fresh devices and ends by
 * closing whatever is open. Most of them call `record`, change a device, a permission or the
 * shared sound, and then wait with `expectLevel` while comparing the live tracks with what should
 * be open. Several leave a promise unawaited on purpose, to let a second action overtake the
 * first.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { useUserConfigStore } from '@/core/deviceSettings'
import { AUDIO_CONFLICT_EVENT } from './health/conflict'
import { useAudioStreamStore } from './store'
import type { AudioFrameMeta, RealtimePcmCaptureMode } from './types'
import { computePcmVolumeLevel } from './pcm/samples'
import { createToneWav, endTrack, installWavDevices, type WavDevices } from './testing/wavDevices'

const QUIET = { deviceId: 'quiet', label: 'Quiet microphone', wav: createToneWav(440, 0.1) }
const LOUD = { deviceId: 'loud', label: 'Loud microphone', wav: createToneWav(880, 0.25) }
/** 300 times the root mean square of a sine of amplitude 0.1 and 0.25. */
const QUIET_LEVEL = 21
/**
 * 0.25 / √2 × 300 gives 53.03; the quiet tone gives 21.2 in the same way.
 */
const LOUD_LEVEL = 53

type Store = ReturnType<typeof useAudioStreamStore>

interface Frame {
  samples: Int16Array
  meta: AudioFrameMeta
}

/** Frames from now on; the first of a new node may be half silent. */
async function collectFrames(store: Store, count = 3): Promise<Frame[]> {
  // The listener stays in place after the return, so the returned array goes on growing. The pause
  // test relies on this when it compares lengths later.
  const frames: Frame[] = []
  store.setAudioDataListener((samples, meta) => frames.push({ samples, meta }))
  await vi.waitFor(() => expect(frames.length).toBeGreaterThanOrEqual(count), { timeout: 8000, interval: 20 })
  return frames
}

/** A busy machine drops a sample here and there, so a few frames may differ. */
async function expectLevel(level: number): Promise<void> {
  // Zero lies outside the tolerance of every level used here, so the check can't pass before a
  // frame has arrived.
  let measured = 0
  store.setAudioDataListener((samples) => (measured = computePcmVolumeLevel(samples)))
  // The tolerance is an eighth: for 21 the level must lie between about 18.4 and 23.6. Each poll
  // looks at the newest frame, so the level may take some time to settle after a change.
  const isRight = (): void => expect(Math.abs(measured - level), `level ${measured}`).toBeLessThan(level / 8)
  await vi.waitFor(isRight, { timeout: 8000, interval: 20 })
}

/** Lets seconds pass at once; the sound itself goes on in its own time. */
const useFastTimers = (): void =>
  void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })

/**
 * Needs `useFastTimers` first. It puts the real timers back at the end, because the waits that
 * follow depend on sound that plays in real time.
 */
async function passSeconds(seconds: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  vi.useRealTimers()
}

/**
 * The mode is set before the device is opened, and recording waits for `READY`, since a start
 * without a ready device is rejected.
 */
async function record(store: Store, mode: RealtimePcmCaptureMode = 'stable_v1'): Promise<void> {
  store.setRealtimePcmCaptureMode(mode)
  await store.initialize()
  // The page may still be busy with a device that the test before pulled out.
  await vi.waitFor(() => expect(store.getDeviceState).toBe('READY'))
  await store.startRecording()
}

let devices: WavDevices
// As in the client, one store lives as long as the page.
setActivePinia(createPinia())
/**
 * Outside a component the store is looked up in the active Pinia, so the line above has to run
 * first.
 */
const store = useAudioStreamStore()

beforeEach(() => {
  // The store and its settings outlive each test, so a microphone saved by the one before would
  // otherwise be opened here.
  useUserConfigStore().saveMicrophoneDeviceId(null)
  devices = installWavDevices([QUIET, LOUD])
})

afterEach(async () => {
  // Real timers come back first, in case a test failed while they were faked. Shared sound is then
  // switched off and the store cleaned up, and the made-up devices are removed only once no track
  // is live, so that nothing leaks into the next test.
  vi.useRealTimers()
  if (store.getAudioState.systemEnabled) await store.toggleSystem(false)
  store.cleanup()
  await vi.waitFor(() => expect(devices.liveTracks()).toEqual([]))
  await devices.remove()
})

describe.each<RealtimePcmCaptureMode>(['legacy', 'stable_v1'])('capture with a %s node', (mode) => {
  it('delivers the microphone as steady frames of 16 kHz samples', async () => {
    await record(store, mode)
    const frames = await collectFrames(store, 6)

    // 2048 samples at 16,000 a second make 128 ms of sound.
    expect(frames.every(({ samples }) => samples.length === 2048)).toBe(true)
    expect(frames[0]!.meta).toMatchObject({ source: 'web_audio', captureMode: mode })
    // The first two frames are skipped because a new node may begin unevenly. From the third to
    // the sixth there are three steps, or 384 ms. The tolerance of 64 ms is half a frame, so one
    // frame too many or too few would be noticed.
    const [third, sixth] = [frames[2]!.meta, frames[5]!.meta]
    expect(sixth.captureSequence - third.captureSequence).toBe(3)
    const audioTime = sixth.captureAudioTimeMs! - third.captureAudioTimeMs!
    expect(Math.abs(audioTime - 3 * 128)).toBeLessThan(64)
    await expectLevel(QUIET_LEVEL)
    await vi.waitFor(() => expect(store.getMicrophoneVolume).toBeGreaterThan(0), { timeout: 4000 })
  })

  it('drops frames while paused and goes on afterwards', async () => {
    await record(store, mode)
    const frames = await collectFrames(store)
    store.pauseRecording()
    // Counted in the same turn as the pause, so that no frame can slip in between. The 300 ms that
    // follow would have room for two more.
    const countAtPause = frames.length
    await sleep(300)
    expect(frames).toHaveLength(countAtPause)

    await store.resumeRecording()
    await expectLevel(QUIET_LEVEL)
  })

  it('leaves no source that nothing reads, since Safari keeps all that such a one hears', async () => {
    const sources: MediaStreamAudioSourceNode[] = []
    // The real method is kept before the spy takes its place; the replacement calls it with the
    // right `this`, so that sound really flows through the nodes.
    const { createMediaStreamSource } = AudioContext.prototype
    const spy = vi.spyOn(AudioContext.prototype, 'createMediaStreamSource')
    spy.mockImplementation(function (this: AudioContext, stream) {
      const source = createMediaStreamSource.call(this, stream)
      // These spies still call the real methods; they merely count.
      for (const method of ['connect', 'disconnect'] as const) vi.spyOn(source, method)
      sources.push(source)
      return source
    })
    onTestFinished(() => spy.mockRestore())
    await record(store, mode)
    store.pauseRecording()
    await store.resumeRecording()
    store.stopRecording()

    // A connect adds a reader and a disconnect takes one away. A source connected twice and
    // disconnected once has 1. Zero on a stream that is still active means that it is heard by
    // nobody, which is the case to rule out.
    const countReaders = ({ connect, disconnect }: AudioNode): number =>
      vi.mocked(connect).mock.calls.length - vi.mocked(disconnect).mock.calls.length
    expect(sources.filter(({ mediaStream }) => mediaStream.active).map(countReaders)).not.toContain(0)
  })
})

describe('devices', () => {
  it.each([
    ['start', () => store.stopRecording(), () => store.startRecording()],
    ['resume', () => store.pauseRecording(), () => store.resumeRecording()],
  ])('lets a %s wait for a device that is just being opened', async (_name, halt, goOn) => {
    await record(store)
    halt()
    const opening = store.forceReinitializeAudioStream()
    // Gives way to microtasks alone, so that no timer or device event gets in before the state is
    // seen. The state must therefore become `INITIALIZING` without waiting for either, or the loop
    // would not end.
    while (store.getDeviceState !== 'INITIALIZING') await Promise.resolve()
    await Promise.all([goOn(), opening])
    await expectLevel(QUIET_LEVEL)
  })

  it('captures from another microphone without a new start', async () => {
    await record(store)
    await collectFrames(store)
    await store.selectMicrophone('loud')

    await expectLevel(LOUD_LEVEL)
    expect(store.currentActualDeviceName).toBe('Loud microphone')
    // A single live track shows that the quiet microphone was closed, not just left unheard.
    expect(devices.liveTracks()).toHaveLength(1)
  })

  it('goes on with the default microphone when the chosen one is pulled out', async () => {
    await record(store)
    await store.selectMicrophone('loud')
    devices.plugOut('loud')

    await expectLevel(QUIET_LEVEL)
    // `null` stands for the default microphone rather than for none, as the level above shows.
    await vi.waitFor(() => expect(store.currentMicrophoneId).toBeNull(), { timeout: 3000 })
    expect(devices.liveTracks()).toHaveLength(1)
  })

  describe('a chosen microphone', () => {
    // The saved choice, which can differ from `store.currentMicrophoneId` while the chosen device
    // is away.
    const chosenId = (): string | null => useUserConfigStore().getCachedMicrophoneDeviceId()

    async function expectOpen(name: string): Promise<void> {
      // State and labels are compared in one poll, so that both hold at the same moment and no
      // second microphone is open.
      const open = (): string[] => devices.liveTracks().map(({ label }) => label)
      await vi.waitFor(() => expect([store.getDeviceState, open()]).toEqual(['READY', [name]]), {
        timeout: 5000,
      })
    }
    /** The change of devices has been followed, and the next one is followed at once. */
    const settle = (): Promise<void> => sleep(2000)

    async function leaveToAnother(): Promise<void> {
      devices.plugOut('loud')
      await expectOpen(QUIET.label)
    }
    async function leaveNone(): Promise<void> {
      // With both gone there is nothing to fall back to, so the store ends in `ERROR` and not with
      // another device.
      for (const id of ['loud', 'quiet']) devices.plugOut(id)
      await vi.waitFor(() => expect(store.getDeviceState).toBe('ERROR'))
    }

    // The cases differ in what happens between leaving and returning. In the last two the device
    // comes back changed: once the id still matches under a new label, once the label still
    // matches under a new id.
    it.each([
      ['at once', async () => devices.plugOut('loud'), LOUD],
      ['a moment later', leaveToAnother, LOUD],
      ['after another one has served', () => leaveToAnother().then(settle), LOUD],
      ['after there was none', () => leaveNone().then(settle), LOUD],
      ['with another name', () => leaveToAnother().then(settle), { ...LOUD, label: 'Headset' }],
      ['with another id', () => leaveToAnother().then(settle), { ...LOUD, deviceId: 'renumbered' }],
    ])('is opened again when it returns %s', async (_how, leave, returning) => {
      await store.initialize()
      // Refused while the page is still busy with a device of the test before.
      await vi.waitFor(() => store.selectMicrophone('loud'))
      await leave()
      // The choice must outlive the loss, since it is what marks the returning device as the
      // wanted one.
      expect(chosenId()).toBe('loud')
      devices.plugIn(returning)
      await expectOpen(returning.label)
      // Both ids take the value of the returned device, so after `renumbered` the old 'loud' is no
      // longer saved.
      expect([store.currentMicrophoneId, chosenId()]).toEqual([returning.deviceId, returning.deviceId])
    })
  })

  it('stays with the microphone before when the chosen one does not open', async () => {
    await record(store)
    // No installed device has the id 'gone', so opening it must fail. The failure reaches the
    // caller, yet the recording carries on with the quiet microphone.
    await expect(store.selectMicrophone('gone')).rejects.toThrow('Failed to get microphone audio stream')

    await vi.waitFor(() => expect(store.getDeviceState).toBe('READY'))
    expect(store.getAudioState.microphoneEnabled).toBe(true)
    await expectLevel(QUIET_LEVEL)
  })

  it('records from the new device when it is changed while recording starts', async () => {
    await store.initialize()
    // Not awaited, so that the change of microphone falls into the middle of the start.
    const starting = store.startRecording()
    await store.toggleMicrophone(true, 'loud')
    await starting
    await expectLevel(LOUD_LEVEL)
  })

  it.each([
    ['another microphone', () => store.toggleMicrophone(true, 'loud'), [LOUD.label]],
    ['none', () => store.toggleMicrophone(false), []],
  ])('leaves a user who was faster than the start with %s', async (_what, decide, open) => {
    // The user's decision is made while the first opening is still under way, and it has to win:
    // the start may neither add a second microphone nor switch one on again.
    const starting = store.initialize()
    await decide()
    await starting
    expect(devices.liveTracks().map(({ label }) => label)).toEqual(open)
    expect(store.getAudioState.microphoneEnabled).toBe(open.length > 0)
  })

  it('opens the saved microphone though the browser still hides its id', async () => {
    const config = useUserConfigStore()
    config.saveMicrophoneDeviceId('loud')
    // The saved id can't be found in the list at this stage, yet the right device has to be opened
    // and its id kept.
    devices.idsHidden = true
    await store.initialize()
    expect([store.currentActualDeviceName, config.getCachedMicrophoneDeviceId()]).toEqual([
      'Loud microphone',
      'loud',
    ])

    store.cleanup()
    // No device has this id, so the default one serves, but the saved choice is not overwritten by
    // it.
    config.saveMicrophoneDeviceId('away')
    await store.initialize()
    expect([store.currentActualDeviceName, config.getCachedMicrophoneDeviceId()]).toEqual([
      'Quiet microphone',
      'away',
    ])
  })

  it('gives up no microphone of a hidden page before the next one delivers', async () => {
    await record(store)
    // Held on to as an object, so that the later checks can tell this very track from a new one
    // with the same label.
    const [running] = devices.liveTracks()
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
    devices.refuseWith = new DOMException('Page is hidden', 'NotAllowedError')
    devices.plugIn({ ...LOUD, deviceId: 'new' })
    // The first request came from `record`; the second is the refused attempt to follow the new
    // device. Waiting for it makes sure that the old track has outlasted a real failure.
    await vi.waitFor(() => expect(devices.requests).toHaveLength(2), { timeout: 4000 })
    await expectLevel(QUIET_LEVEL)
    expect(devices.liveTracks()).toEqual([running])

    devices.refuseWith = null
    // Pulling the device out is a further change, which sets off another attempt. This one is
    // allowed, so the old track may now end.
    devices.plugOut('new')
    await vi.waitFor(() => expect(running!.readyState).toBe('ended'), { timeout: 4000 })
    await expectLevel(QUIET_LEVEL)
    expect(devices.liveTracks()).toHaveLength(1)
    hidden.mockRestore()
  })
})

describe('refusals', () => {
  const refusal = new DOMException('Permission denied', 'NotAllowedError')

  it('leaves the microphone off, says why, and opens it once it is allowed', async () => {
    devices.refuseWith = refusal
    await expect(store.initialize()).rejects.toMatchObject({
      name: 'NotAllowedError',
      message: expect.stringContaining('Microphone permission is required'),
    })
    expect(store.getAudioState).toMatchObject({ microphoneEnabled: false, deviceState: 'ERROR' })
    // Without a device the start is refused as well, with a key for the message that the user
    // sees.
    await expect(store.startRecording()).rejects.toMatchObject({
      userMessageKey: 'uiText.audioDeviceNotReady',
    })

    devices.refuseWith = null
    // Switching the microphone on is enough to ask again; no second `initialize` is needed.
    await store.toggleMicrophone(true)
    await store.startRecording()
    await expectLevel(QUIET_LEVEL)
  })

  it('says so when there is no microphone at all', async () => {
    for (const id of ['quiet', 'loud']) devices.plugOut(id)
    const reason = { userMessageKey: 'uiText.audioNoMicrophone' }
    await expect(store.initialize()).rejects.toMatchObject(reason)
    // The browser isn't even asked for a microphone when none is listed.
    expect(devices.requests).toEqual([])
    expect(store.microphoneObstacle).toMatchObject(reason)
    await expect(store.toggleMicrophone(true)).rejects.toMatchObject(reason)
    // A second failed attempt keeps the obstacle; it goes away once a microphone has been opened.
    expect(store.microphoneObstacle).toMatchObject(reason)
    devices.plugIn(QUIET)
    await store.toggleMicrophone(true)
    expect(store.microphoneObstacle).toBeNull()
  })

  it('tries a broken microphone again until it is back', async () => {
    await record(store)
    await collectFrames(store)
    // Faked before the tracks end, so that the waits between the attempts are faked too and 20
    // seconds pass at once.
    useFastTimers()
    devices.refuseWith = new DOMException('Device in use', 'NotReadableError')
    devices.liveTracks().forEach(endTrack)
    await vi.advanceTimersByTimeAsync(20_000)
    // The recording isn't given up although every attempt in these 20 seconds has failed.
    expect(store.getIsRecording).toBe(true)
    expect(devices.liveTracks()).toEqual([])

    devices.refuseWith = null
    // Another attempt has to fall within five seconds of the device being free again.
    await passSeconds(5)
    await expectLevel(QUIET_LEVEL)
  })
})

describe('shared sound', () => {
  it('is mixed with the microphone, and asked for only once', async () => {
    await record(store)
    devices.sharedSound = LOUD.wav
    await store.toggleSystem(true)
    // Tones of different pitch add up by their energy.
    await expectLevel(Math.hypot(QUIET_LEVEL, LOUD_LEVEL))

    // Switching the microphone off and on must leave the shared sound running, because asking for
    // it anew would bring the picker up again. The mix comes to √(21² + 53²), about 57.
    await store.toggleMicrophone(false)
    await expectLevel(LOUD_LEVEL)
    await store.toggleMicrophone(true)
    await expectLevel(Math.hypot(QUIET_LEVEL, LOUD_LEVEL))
    expect(devices.shareRequests).toBe(1)
    expect(store.getAudioState).toMatchObject({
      currentSourceType: 'mixed',
      currentSystemAudioSourceType: 'web-tab',
    })
  })

  // The `!` has no effect at run time: when no live track has the name the result is `undefined`,
  // and the test of late picks compares with exactly that.
  const trackOf = (name: string): MediaStreamTrack =>
    devices.liveTracks().find(({ label }) => label === name)!

  // The promise runs its function at once, so `close` is already the resolver when it is returned.
  // Call this before sharing starts; the picker then stays open until the returned function is
  // called.
  function holdPicker(): () => void {
    let close = (): void => {}
    devices.picker = new Promise((resolve) => (close = resolve))
    return close
  }

  it('leaves the task its microphone while the picker is open, and when the user cancels it', async () => {
    await record(store)
    const microphone = trackOf(QUIET.label)
    // No shared sound has been set, so closing the picker amounts to a cancel.
    const closePicker = holdPicker()
    const sharing = store.toggleSystem(true)
    await vi.waitFor(() => expect(devices.shareRequests).toBe(1))
    await expectLevel(QUIET_LEVEL)
    closePicker()
    await expect(sharing).rejects.toThrow('Unable to access computer audio')

    expect(store.getAudioState).toMatchObject({ deviceState: 'READY', systemEnabled: false })
    // The very same track is expected: a microphone that was closed and opened again would be
    // another object.
    expect(devices.liveTracks()).toEqual([microphone])
    expect(devices.shareRequests).toBe(1)
  })

  it.each([
    ['it was switched off', () => store.toggleSystem(false)],
    ['a clean-up', () => store.cleanup()],
  ])('is closed when it is picked only after %s', async (_name, giveUp) => {
    await record(store)
    devices.sharedSound = LOUD.wav
    const closePicker = holdPicker()
    const sharing = store.toggleSystem(true)
    await vi.waitFor(() => expect(devices.shareRequests).toBe(1))
    // Not awaited here, since the picker closes on the next line and anything that waits for it
    // would hang.
    const givingUp = giveUp()
    closePicker()
    await Promise.all([sharing, givingUp])
    expect([store.getAudioState.systemEnabled, trackOf('Shared tab')]).toEqual([false, undefined])
  })

  it.each(['recording', 'paused', 'idle'])(
    'is switched off when the user ends it while %s, and the microphone goes on',
    async (state) => {
      await record(store)
      const microphone = trackOf(QUIET.label)
      devices.sharedSound = LOUD.wav
      await store.toggleSystem(true)
      if (state === 'paused') store.pauseRecording()
      if (state === 'idle') store.stopRecording()
      endTrack(trackOf('Shared tab'))
      // Checked without waiting: the switch has to be off as soon as the track has ended, whereas
      // the return to the microphone may take a while.
      expect(store.getAudioState.systemEnabled).toBe(false)

      await vi.waitFor(() =>
        expect(store.getAudioState).toMatchObject({ currentSourceType: 'microphone', deviceState: 'READY' }),
      )
      if (state === 'paused') await store.resumeRecording()
      if (state === 'idle') await store.startRecording()
      await expectLevel(QUIET_LEVEL)
      // A hidden page might not get a closed microphone back.
      expect(devices.liveTracks()).toEqual([microphone])
      expect(devices.shareRequests).toBe(1)
    },
  )

  it('raises the conflict when it ends as the only source of a recording', async () => {
    await record(store)
    devices.sharedSound = LOUD.wav
    await store.toggleSystem(true)
    // Switched off after sharing began, which leaves the shared tab as the single source.
    await store.toggleMicrophone(false)
    const onConflict = vi.fn()
    window.addEventListener(AUDIO_CONFLICT_EVENT, onConflict, { once: true })
    endTrack(trackOf('Shared tab'))
    // The event has to come while the track is ending, not some time later.
    expect(onConflict).toHaveBeenCalledOnce()
    await vi.waitFor(() => expect(store.getDeviceState).toBe('NO_DEVICE'))
  })

  it('does not hide that the microphone beside it was refused', async () => {
    devices.sharedSound = LOUD.wav
    await store.toggleMicrophone(false)
    await store.toggleSystem(true)
    devices.refuseWith = new DOMException('Permission denied', 'NotAllowedError')
    // The shared sound could carry the recording alone, but the caller must still learn that the
    // microphone was denied.
    await expect(store.toggleMicrophone(true)).rejects.toThrow('Microphone permission is required')
  })
})

it('does not record after a stop that came during the start', async () => {
  await store.initialize()
  // The stop follows in the same turn, before the start has got anywhere, and the start has to
  // reject.
  const starting = store.startRecording()
  store.stopRecording()
  await expect(starting).rejects.toThrow()
  const building = store.startRecording()
  // A millisecond lets the second start get further before it is stopped. Whether it rejects is
  // left open; what counts is that the state ends as `IDLE`.
  await sleep(1)
  store.stopRecording()
  await building.catch(() => {})
  expect(store.getRecordingState).toBe('IDLE')
})

it('closes a microphone that opens only after the clean-up', async () => {
  const opening = store.toggleMicrophone(true)
  // Once the request is recorded the browser has been asked, so the clean-up falls between the
  // asking and the opening.
  await vi.waitFor(() => expect(devices.requests).toHaveLength(1))
  store.cleanup()
  await opening

  expect(devices.liveTracks()).toEqual([])
  expect(store.getDeviceState).toBe('NO_DEVICE')
})

it('opens nothing for a start or a change of device that a clean-up overtook', async () => {
  const starting = store.initialize()
  store.cleanup()
  await starting
  expect(devices.liveTracks()).toEqual([])

  await store.initialize()
  // Here the quiet microphone is already open. The clean-up has to close it and also keep the
  // change from opening the loud one.
  const changing = store.toggleMicrophone(true, 'loud')
  store.cleanup()
  await changing
  expect(devices.liveTracks()).toEqual([])
})
