/** Microphones, speakers and audio contexts for tests outside a browser. */
import { vi } from 'vitest'
import { fakeStream, FakeTrack } from '@/audio/testing/fakeStream'

/**
 * One class for gain, analyser, source and processor nodes: it has the members of all of them, and
 * none makes a sound.
 */
class FakeNode extends EventTarget {
  gain = { value: 1 }
  onaudioprocess: ((event: object) => void) | null = null
  buffer: { length: number } | null = null

  constructor(readonly context: object) {
    super()
  }

  /**
   * Answers the target, as in browsers, so that connections can be chained.
   */
  connect = (target: unknown): unknown => target
  disconnect(): void {}
  getByteTimeDomainData(): void {}
  getByteFrequencyData(): void {}
  start(): void {}
  stop(): void {}
}

export function installFakeDevices() {
  // Sets keep their order, so the first input is the one that a request without a device gets.
  const plugged = { inputs: new Set(['built-in', 'headset']), outputs: new Set(['speakers', 'headphones']) }
  const tracks: FakeTrack[] = []
  const contexts: FakeContext[] = []
  /** Files that media elements were asked to play. */
  const played: Blob[] = []
  const behaviour = {
    isRefused: false,
    /** As in Safari, where a press has to do it. */
    playsOnlyLoaded: false,
    // Contexts and audio elements look this up on each call, so a test can replace it after they
    // were created.
    setSinkId: async (id: string, _target: object): Promise<void> => {
      if (id && !plugged.outputs.has(id)) throw new DOMException('', 'NotFoundError')
    },
  }

  class FakeContext extends EventTarget {
    state = 'running'
    currentTime = 0
    sampleRate: number
    destination = {}
    processors: FakeNode[] = []
    /** The length of each buffer that was scheduled. */
    scheduled: number[] = []

    constructor({ sampleRate = 48_000 } = {}) {
      super()
      this.sampleRate = sampleRate
      // Kept from creation on, closed ones too; openContexts sorts those out by their state.
      contexts.push(this)
    }

    createGain = () => new FakeNode(this)
    /**
     * Fields are set in order, so createGain has to stand above those that reuse it.
     */
    createAnalyser = this.createGain
    createMediaStreamSource = this.createGain
    /**
     * The new length minus one is the index of the node just added. It is kept so that capture can
     * send it a frame.
     */
    createScriptProcessor = () => this.processors[this.processors.push(new FakeNode(this)) - 1]
    createBuffer = (_channels: number, length: number) => ({ length, copyToChannel() {} })
    createBufferSource() {
      const source = new FakeNode(this)
      // The source's own start hides the empty one of its class. The length is read on starting,
      // so the buffer must have been set by then.
      return Object.assign(source, { start: () => this.scheduled.push(source.buffer!.length) })
    }
    /** Takes the buffer away, as browsers do. */
    async decodeAudioData(file: ArrayBuffer): Promise<never> {
      // Transferring the file detaches it, so a caller who needs it after the failed decoding must
      // have kept a copy.
      structuredClone(file, { transfer: [file] })
      throw new DOMException('', 'EncodingError')
    }
    setSinkId = (id: string) => behaviour.setSinkId(id, this)
    resume = async () => {}
    /**
     * The state changes during the call, without waiting for the promise, so a closed context
     * stops counting at once.
     */
    close = async () => void (this.state = 'closed')
  }

  const files = new Map<string, Blob>()
  const sounding: FakeAudio[] = []
  class FakeAudio extends EventTarget {
    private end?: ReturnType<typeof setTimeout>

    src = ''
    paused = true
    currentTime = 0
    private isLoaded = false
    setSinkId = (id: string) => behaviour.setSinkId(id, this)
    async play(): Promise<void> {
      // Until load has been called on this very element, playing is refused in the strict mode.
      if (behaviour.playsOnlyLoaded && !this.isLoaded) throw new DOMException('', 'NotAllowedError')
      sounding.push(this)
      played.push(files.get(this.src)!)
      // Any file lasts 100 ms, whatever its content.
      this.end = setTimeout(() => this.dispatchEvent(new Event('ended')), 100)
    }
    pauseFromOutside(): void {
      // The timer is cleared so that a sound paused from outside doesn't report its end as well.
      clearTimeout(this.end)
      this.dispatchEvent(new Event('pause'))
    }
    pause(): void {}
    removeAttribute(): void {}
    load(): void {
      this.isLoaded = true
    }
  }

  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: async () => [
      ...[...plugged.inputs].map((deviceId) => ({ deviceId, kind: 'audioinput', label: deviceId })),
      ...[...plugged.outputs].map((deviceId) => ({ deviceId, kind: 'audiooutput', label: deviceId })),
    ],
    async getUserMedia({ audio }: { audio: { deviceId?: { exact: string } } }) {
      // Refusal and plugged devices are looked at after this delay, so a microphone pulled out
      // while the request is running makes it fail.
      await new Promise((resolve) => setTimeout(resolve, 30))
      if (behaviour.isRefused) throw new DOMException('', 'NotAllowedError')
      // An exact id wins, then the first input that is plugged in. With none left, the id isn't
      // found and the request fails with an OverconstrainedError.
      const deviceId = audio.deviceId?.exact ?? [...plugged.inputs][0] ?? ''
      if (!plugged.inputs.has(deviceId)) throw new DOMException('', 'OverconstrainedError')
      tracks.push(new FakeTrack(deviceId, 'audio', deviceId))
      // A stream of just the new track, which stays in tracks for openTracks.
      return fakeStream(tracks.slice(-1))
    },
  })

  Object.defineProperty(navigator, 'mediaDevices', { value: mediaDevices, configurable: true })
  vi.stubGlobal('AudioContext', FakeContext)
  vi.stubGlobal('Audio', FakeAudio)
  vi.stubGlobal('fetch', async () => ({ ok: false }))
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
    // The number of files so far makes the address unique: blob:0, then blob:1. Revoking removes
    // nothing, so play still finds its file.
    const url = `blob:${files.size}`
    files.set(url, file as Blob)
    return url
  })
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => {})

  const openTracks = (): FakeTrack[] => tracks.filter(({ readyState }) => readyState === 'live')
  // Told apart by their rate alone, so a context created without one, at 48,000, counts for
  // neither 16,000 nor 24,000.
  const openContexts = (rate: number) =>
    contexts.filter((one) => one.sampleRate === rate && one.state !== 'closed')

  return {
    behaviour,
    played,
    openTracks,
    openContexts,
    /** As by a headset's button, the media panel or a phone call. */
    pauseSound: (): void => sounding.at(-1)?.pauseFromOutside(),
    /** One frame from every microphone that is being captured. */
    capture(): void {
      // Silence: a new Float32Array holds zeros.
      const event = { inputBuffer: { getChannelData: () => new Float32Array(2048) }, playbackTime: 0 }
      for (const node of openContexts(16_000).flatMap(({ processors }) => processors))
        node.onaudioprocess?.(event)
    },
    plug(kind: keyof typeof plugged, deviceId: string, isPluggedIn: boolean): void {
      plugged[kind][isPluggedIn ? 'add' : 'delete'](deviceId)
      // The set is changed first, so the tracks of a microphone just pulled out are found missing
      // and end before devicechange is heard. Plugging in what is already there still sends that
      // event.
      for (const track of openTracks()) if (!plugged.inputs.has(track.deviceId)) track.happen('ended')
      mediaDevices.dispatchEvent(new Event('devicechange'))
    },
  }
}
