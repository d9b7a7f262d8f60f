/*
 * Runs the whole runtime of one side of a call against a fake socket and fake audio devices, on a
 * clock that moves only when told to. Each test gets a connected call from `openCall`, feeds it
 * service messages, captured frames and device changes, and then reads the reactive state, what
 * the socket has sent and what was scheduled or played. The groups follow the socket, the
 * microphone and the speaker. Timers, mocks and globals are put back after each test, since the
 * fakes replace global ones.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { type MobileAudioCaptureListener, type MobileAudioSession, phoneAudioPort } from '@/audio'
import { connectPort } from '@/core/port'
import { SERVICE_ENDPOINTS } from '@/core/region'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { installFakeDevices } from '../testing/fakeDevices'
import { createCallLinkRuntime } from './runtime'

/**
 * The async variant also lets promises settle between timers, which the chains of device and
 * socket steps need.
 */
const pass = vi.advanceTimersByTimeAsync

/**
 * Answers a ping after 20 ms, so that a connection is not taken for dead while a test moves the
 * clock by seconds. The comparison is with the exact JSON text the runtime sends, so a change of
 * the ping's shape there leaves it unanswered here.
 */
class AnsweringSocket extends FakeSocket {
  override send(data: string | ArrayBuffer): void {
    super.send(data)
    if (data === '{"action":"ping"}') setTimeout(() => this.says({ action: 'pong' }), 20)
  }
}

async function openCall({ microphone = null as string | null, url = 'wss://service.test/' } = {}) {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', AnsweringSocket)
  const devices = installFakeDevices()
  const reports: string[] = []
  const call = createCallLinkRuntime({
    onDeviceError: (key) => reports.push(key),
    pauseUplinkWhilePeerAway: true,
  })
  // The runtime is created outside a Vue scope, so nothing disposes of it unless this is
  // registered.
  onTestFinished(call.dispose)
  void call.prepareMicrophone(microphone)
  await pass(50)
  // Not awaited: the promise settles only when the socket opens, which happens two lines below.
  // The socket itself exists as soon as `connect` returns.
  void call.connect(url)
  const socket = FakeSocket.last
  socket.opens()
  const say = (action: string, data?: unknown): void => socket.says({ action, data })
  return {
    call,
    devices,
    reports,
    socket,
    say,
    context: devices.openContexts(24_000)[0]!,
    // Sizes are in bytes of 16-bit sound, so 6 bytes appear as 3 in `context.scheduled`, which
    // counts samples. An odd size ends in the middle of a sample.
    chunk: (seq: number, bytes: number, final = false) =>
      say('tts_audio_chunk', { seq, final, audio: btoa('x'.repeat(bytes)) }),
    /** Whether a frame that is captured now goes out. */
    isHeard(): boolean {
      // No time passes between the two counts, so no ping can slip in and be mistaken for sound.
      const before = socket.sent.length
      devices.capture()
      return socket.sent.length === before + 1
    },
  }
}

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('the socket', () => {
  // Muting doesn't stop the frames, so the third step still counts as heard. The return of the
  // other side alone is not enough: the fifth step stays false until the service answers another
  // start.
  it('carries sound only after a start, also when muted, and after an absence only after another', async () => {
    const { call, say, isHeard, devices } = await openCall()
    const steps = [
      () => say('call_state', { state: 'connected' }),
      () => say('start_response'),
      () => call.setMicMuted(true),
      () => say('call_state', { state: 'peer_left' }),
      () => say('call_state', { state: 'connected' }),
      () => say('start_response'),
    ]
    // The comma runs the step first and then captures a frame, so each entry shows the state right
    // after its own step.
    expect(steps.map((step) => (step(), isHeard()))).toEqual([false, true, true, false, false, true])
    // A muted microphone stays open with its track disabled, not stopped.
    expect(devices.openTracks()).toMatchObject([{ enabled: false }])
  })

  it('drops what is malformed and goes on', async () => {
    const { call, socket, say, chunk, context } = await openCall()
    // `constructor` is a name that every plain object inherits, so a careless lookup of handlers
    // by action would find something to call.
    for (const frame of ['{', 'null', '[]', '{"action":"constructor"}', '{"action":"asr","data":7}'])
      socket.says(frame)
    say('call_state', { state: 'dancing' })
    say('call_guest_voice_result', { applied: 'yes', requestId: 1 })
    say('tts_audio', { audioDataBase64: '%%%' })
    // Clip 1 has now lost a piece, so its valid last piece is not played either. Only clip 2 is
    // scheduled, with 6 bytes as 3 samples.
    say('tts_audio_chunk', { seq: 1, audio: '%%%' })
    chunk(1, 4, true)
    chunk(2, 6, true)
    say('asr', { text: 'Hello' })
    expect(call).toMatchObject({
      connectionState: 'connecting',
      guestVoiceResult: null,
      lines: [{ source: 'Hello' }],
    })
    expect(context.scheduled).toEqual([3])
  })

  it('loses a line that dies before its first answer, once the service has answered on another', async () => {
    const { call, socket } = await openCall()
    await pass(100)
    socket.closes(1006)
    void call.connect('wss://service.test/')
    const next = FakeSocket.last
    // The pongs go through `says` as well, so this line opens but stays mute. As pings were
    // answered on the first one, silence now counts as a loss, after 6 seconds and thus within the
    // 9 that pass.
    vi.spyOn(next, 'says').mockReturnValue()
    next.opens()
    await pass(9000)
    expect([call.localConnectionState, next.closedWith.length]).toEqual(['reconnecting', 1])
  })

  // The start that arrives after the end must not set `started`. The last `connect` gives false
  // because a terminal state is set, before any socket is made.
  it('takes only a stop once sealed, and nothing at all once the call has ended', async () => {
    const { call, say } = await openCall()
    say('call_state', { state: 'ended', reason: 'idle_timeout' })
    say('start_response')
    call.seal()
    expect(call).toMatchObject({ connectionState: 'ended', started: false, endReason: 'idle_timeout' })
    expect([call.send('ping'), call.send('stop'), await call.connect('wss://again.test')]).toEqual([
      false,
      true,
      false,
    ])
  })

  it.each([
    [SERVICE_ENDPOINTS.test.cn.ws, true],
    [SERVICE_ENDPOINTS.production.cn.ws, false],
  ])('at %s keeps a trail of the playback: %s, and never with a code or a ticket', async (base, isKept) => {
    // A trail kept by the case before would otherwise be found by the one that expects none.
    localStorage.clear()
    const { call, chunk } = await openCall({
      url: `${base}/api/ws/call-guest?callroom=c-Hidden&ticket=Hidden`,
    })
    // An empty last piece is enough to count as a finished clip, and needs no sound to be played.
    chunk(1, 0, true)
    call.disconnect()
    const trail = (): string => localStorage.getItem('rovuze.callPlaybackDiagnostics') ?? ''
    // With fake timers, `waitFor` moves the clock itself between its tries.
    await vi.waitFor(() => expect(/"finals":1.*"guest":true.*"roomHash":"\w{16}"/.test(trail())).toBe(isKept))
    expect(trail()).not.toContain('Hidden')
  })
})

describe('the microphone', () => {
  // Going on with another microphone unasked would send sound from a place the user didn't choose.
  // So the choice stays `headset` while it is gone, one error is reported, and the same device is
  // taken up again when it returns.
  it('never replaces a chosen one that is unplugged, and goes on with it or the next choice', async () => {
    const { call, say, isHeard, devices, reports } = await openCall({ microphone: 'headset' })
    say('start_response')
    devices.plug('inputs', 'headset', false)
    await pass(100)
    expect([call.inputUnavailable, isHeard(), reports]).toEqual([
      true,
      false,
      ['audioSource.microphoneFailed'],
    ])
    devices.plug('inputs', 'headset', true)
    await pass(100)
    expect([call.inputUnavailable, isHeard(), call.inputDeviceId]).toEqual([false, true, 'headset'])
    devices.plug('inputs', 'headset', false)
    await pass(100)
    void call.switchMicrophone('default')
    await pass(100)
    expect([call.inputUnavailable, isHeard()]).toEqual([false, true])
  })

  it('follows the default one, and leaves none open that arrives after its time', async () => {
    const { call, devices, reports } = await openCall()
    devices.plug('inputs', 'built-in', false)
    await pass(100)
    expect([devices.openTracks(), reports]).toMatchObject([[{ deviceId: 'headset' }], []])
    // Two openings are abandoned here, one at once and one after 10 ms. The 100 ms that follow
    // give any late track the time to arrive, and it must be closed then.
    void call.switchMicrophone('headset')
    call.releaseMicrophone()
    void call.prepareMicrophone(null)
    await pass(10)
    call.releaseMicrophone()
    await pass(100)
    expect(devices.openTracks()).toEqual([])
  })

  it('is woken after something has stopped it, and asked once a second while it doesn’t wake', async () => {
    const { devices } = await openCall()
    const capture = devices.openContexts(16_000)[0]!
    capture.state = 'interrupted'
    const resume = vi.spyOn(capture, 'resume').mockImplementation(async () => {
      // The count includes the call that is running, so the third attempt succeeds. That it is
      // still 3 after ten seconds shows that the asking ends with success.
      if (resume.mock.calls.length === 3) capture.state = 'running'
    })
    await pass(10_000)
    expect([capture.state, resume.mock.calls.length]).toEqual(['running', 3])
  })

  it('is the shell’s on a phone: muted it sends zeros, and speech goes to the shell too', async () => {
    let listener: MobileAudioCaptureListener | undefined
    const output = { append: vi.fn<() => Promise<object>>(async () => ({})), stop: async () => {} }
    const session = {
      supportsCallCapture: async () => true,
      useMicrophone: async (_id: unknown, _record: unknown, given: typeof listener) =>
        void (listener = given),
      stopMicrophone: async () => void (listener = undefined),
      createCallOutput: () => output,
    }
    // Connected before `openCall`, which prepares the microphone at once and must already find the
    // shell.
    onTestFinished(
      connectPort(phoneAudioPort, { getMobileAudioSession: () => session as unknown as MobileAudioSession }),
    )
    const { call, say, socket, chunk, devices } = await openCall()
    say('start_response')
    for (const isMuted of [false, true]) {
      call.setMicMuted(isMuted)
      listener?.({ level: 9 } as never, Int16Array.of(5, 6))
    }
    chunk(1, 4)
    // Pings are text, so what remains are the sound frames: one as captured, one of the same
    // length in zeros.
    expect(socket.sent.filter((sent) => typeof sent !== 'string')).toEqual([
      Int16Array.of(5, 6),
      Int16Array.of(0, 0),
    ])
    expect(output.append).toHaveBeenCalledWith(
      { format: 'pcm16', audio: btoa('xxxx'), sampleRate: 24_000, final: false },
      1,
    )
    call.releaseMicrophone()
    expect([listener, devices.openTracks()]).toEqual([undefined, []])
  })
})

describe('the speaker', () => {
  // A WAV header takes 44 bytes, so the sizes mean 10 and 6 bytes of sound. Clip 2 came in two odd
  // pieces of 3, which are joined before they are played. Clip 1 was already on the context and is
  // played again as a whole.
  it('plays whole clips, the earlier first, once the context is suspended', async () => {
    const { chunk, context, devices, call } = await openCall()
    chunk(1, 10, true)
    context.state = 'suspended'
    chunk(2, 3)
    chunk(2, 3, true)
    await pass(150)
    expect([devices.played.map(({ size, type }) => [size, type]), call.peerSpeaking]).toEqual([
      [
        [54, 'audio/wav'],
        [50, 'audio/wav'],
      ],
      true,
    ])
  })

  it('drops clips that an interrupted context has held up, but none that only waited for others', async () => {
    const { say, context, devices } = await openCall()
    const clip = (size: number): void => say('tts_audio', { audioDataBase64: btoa('x'.repeat(size)) })
    context.state = 'interrupted'
    const resumed = new Promise<void>((resolve) => setTimeout(resolve, 20_000))
    void resumed.then(() => (context.state = 'running'))
    context.resume = () => resumed
    clip(1)
    await pass(10_000)
    clip(2)
    await pass(9000)
    clip(3)
    // The context runs again at 20 seconds. Clips 1 and 2 have been held up for 20 and 10 seconds
    // by then and are dropped, clip 3 for only one and is played.
    await pass(1100)
    // Each plays for a tenth of a second.
    for (let size = 4; size < 50; size += 1) clip(size)
    await pass(6000)
    expect(devices.played.map(({ size }) => size)).toEqual(Array.from({ length: 47 }, (_, at) => at + 3))
  })

  it('lets a clip that is paused from outside give way to the next', async () => {
    const { say, devices, call } = await openCall()
    for (const size of [1, 2]) say('tts_audio', { audioDataBase64: btoa('x'.repeat(size)) })
    await pass(50)
    devices.pauseSound()
    await pass(50)
    expect(devices.played.map(({ size }) => size)).toEqual([1, 2])
    devices.pauseSound()
    expect(call.peerSpeaking).toBe(false)
  })

  it('finishes a clip elsewhere when its context is interrupted, and holds up no later one', async () => {
    const { say, context, devices } = await openCall()
    const clip = (): void => say('tts_audio', { audioDataBase64: btoa('x') })
    // The decoded clip lasts two seconds, so it is still running when the context stops after 10
    // ms.
    Object.assign(context, { decodeAudioData: async () => ({ length: 5, duration: 2 }) })
    clip()
    await pass(10)
    expect([context.scheduled, devices.played.length]).toEqual([[5], 0])
    context.state = 'suspended'
    context.dispatchEvent(new Event('statechange'))
    clip()
    await pass(200)
    expect([context.scheduled, devices.played.length]).toEqual([[5, 5], 1])
  })

  // Sequence numbers begin again with each connection, so both clips are number 1. The 5 new bytes
  // make 2 samples; with the odd byte left from before they would make 3, and with the mark of a
  // lost piece none.
  it.each([
    ['ended in the middle of a sample', btoa('xxx')],
    ['had lost a piece', '%%%'],
  ])('does not take a clip of the next connection for the rest of one that %s', async (_how, audio) => {
    const { call, socket, say, context } = await openCall()
    say('tts_audio_chunk', { seq: 1, audio })
    socket.closes(1006)
    void call.connect('wss://service.test/')
    FakeSocket.last.opens()
    // The first case has already scheduled the whole sample of its 3 bytes.
    context.scheduled = []
    FakeSocket.last.says({ action: 'tts_audio_chunk', data: { seq: 1, audio: btoa('xxxxx') } })
    expect(context.scheduled).toEqual([2])
  })

  // The switch takes two seconds. Clip 1 has waited since its beginning and is dropped; clip 2
  // came a second later and is played as 3 samples.
  it('keeps speech during a switch, except a clip that has waited too long', async () => {
    const { call, chunk, context, devices } = await openCall()
    devices.behaviour.setSinkId = () => new Promise((resolve) => setTimeout(resolve, 2000))
    void call.setOutputDevice('headphones')
    chunk(1, 2)
    await pass(1000)
    chunk(1, 4, true)
    chunk(2, 6, true)
    expect(context.scheduled).toEqual([])
    await pass(1100)
    expect([context.scheduled, call.outputDeviceId, call.pendingOutput]).toEqual([[3], 'headphones', null])
  })

  it('is blocked by a device that never answers, and comes back on media elements', async () => {
    const { call, chunk, context, devices, reports } = await openCall()
    // Only the context hangs; media elements switch at once, which leaves them as the way back.
    // Clip 1 arrives while the output is blocked and is never made up for.
    devices.behaviour.setSinkId = (_id, target) =>
      target === context ? new Promise(() => {}) : Promise.resolve()
    void call.setOutputDevice('headphones')
    await pass(3000)
    chunk(1, 2, true)
    expect([call.outputBlocked, reports]).toEqual([true, ['audioSource.speakerFailed']])
    await call.setOutputDevice('')
    chunk(2, 4, true)
    await pass(10)
    expect([call.outputBlocked, context.scheduled, devices.played.map(({ size }) => size)]).toEqual([
      false,
      [],
      [48],
    ])
  })

  it('is heard long after a press on one that only media elements can reach', async () => {
    const { call, say, context, devices } = await openCall()
    Object.assign(context, { setSinkId: undefined })
    devices.behaviour.playsOnlyLoaded = true
    document.body.click()
    await call.setOutputDevice('headphones')
    // Two clips of a tenth of a second each fit into the 250 ms.
    for (const size of [1, 2]) say('tts_audio', { audioDataBase64: btoa('x'.repeat(size)) })
    await pass(250)
    expect(devices.played.map(({ size }) => size)).toEqual([1, 2])
  })

  // A refused choice changes nothing but reports an error. The loss of the device in use blocks
  // the output instead of moving speech to another speaker, until the removal is confirmed and the
  // default takes over.
  it('stays where it is when a device is refused, and falls silent when its own is unplugged', async () => {
    const { call, chunk, context, devices, reports } = await openCall()
    await call.setOutputDevice('headphones')
    await call.setOutputDevice('gone')
    expect([call.outputDeviceId, call.outputBlocked, reports.length]).toEqual(['headphones', false, 1])
    devices.plug('outputs', 'headphones', false)
    await pass(10)
    chunk(1, 2, true)
    expect([call.outputBlocked, context.scheduled, devices.played]).toEqual([true, [], []])
    call.releaseMicrophone()
    call.confirmOutputRemoved('headphones')
    expect([call.outputDeviceId, call.outputBlocked]).toEqual(['', false])
  })
})
