/** Audio devices for tests in a real browser: each microphone plays a WAV file over and over. */
import { buildWavHeader, WAV_HEADER_BYTES } from '@shared/util/wav'

const SAMPLE_RATE = 48_000

/** One second of a tone as a mono 16-bit WAV file. */
export function createToneWav(frequency: number, amplitude: number): ArrayBuffer {
  const samples = Int16Array.from({ length: SAMPLE_RATE }, (_, at) =>
    Math.round(32_767 * amplitude * Math.sin((2 * Math.PI * frequency * at) / SAMPLE_RATE)),
  )
  const file = new Uint8Array(WAV_HEADER_BYTES + samples.byteLength)
  file.set(buildWavHeader(samples.byteLength, SAMPLE_RATE))
  file.set(new Uint8Array(samples.buffer), WAV_HEADER_BYTES)
  return file.buffer
}

export interface WavMicrophone {
  deviceId: string
  label: string
  wav: ArrayBuffer
}

export interface WavDevices {
  /** Whoever asks for a microphone is refused with this error. */
  refuseWith: DOMException | null
  /** As browsers do until the user allowed a microphone. */
  idsHidden: boolean
  /** What a shared screen sounds like; null when the user cancels the picker. */
  sharedSound: ArrayBuffer | null
  /** The picker stays open until this settles. */
  picker: Promise<void> | null
  readonly requests: MediaStreamConstraints[]
  readonly shareRequests: number
  /** Streams that were handed out, stopped ones included. */
  readonly openedStreams: number
  /** Streams that were handed out and still deliver. */
  liveTracks(): MediaStreamTrack[]
  plugOut(deviceId: string): void
  plugIn(microphone: WavMicrophone): void
  remove(): Promise<void>
}

/** Puts these microphones in the place of the browser's own; the first is the default. */
export function installWavDevices(microphones: WavMicrophone[]): WavDevices {
  const media = navigator.mediaDevices
  const { getUserMedia, getDisplayMedia, enumerateDevices } = media
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  const tracks = new Map<MediaStreamTrack, string>()
  let present = [...microphones]
  let shareRequests = 0

  async function open(wav: ArrayBuffer, deviceId: string, label: string): Promise<MediaStream> {
    const stream = await play(context, wav)
    for (const track of stream.getTracks()) {
      Object.defineProperty(track, 'label', { value: label })
      track.getSettings = () => ({ deviceId, sampleRate: SAMPLE_RATE, channelCount: 1 })
      tracks.set(track, deviceId)
    }
    return stream
  }

  const devices: WavDevices = {
    refuseWith: null,
    idsHidden: false,
    sharedSound: null,
    picker: null,
    requests: [],
    get shareRequests() {
      return shareRequests
    },
    get openedStreams() {
      return tracks.size
    },
    liveTracks: () => [...tracks.keys()].filter((track) => track.readyState === 'live'),
    plugOut(deviceId) {
      present = present.filter((microphone) => microphone.deviceId !== deviceId)
      for (const [track, id] of tracks) if (id === deviceId) endTrack(track)
      media.dispatchEvent(new Event('devicechange'))
    },
    plugIn(microphone) {
      present.push(microphone)
      media.dispatchEvent(new Event('devicechange'))
    },
    async remove() {
      Object.assign(media, { getUserMedia, getDisplayMedia, enumerateDevices })
      for (const track of tracks.keys()) track.stop()
      await context.close()
    },
  }

  media.enumerateDevices = async () =>
    present.map((microphone) =>
      describeInput(devices.idsHidden ? { ...microphone, deviceId: '', label: '' } : microphone),
    )
  media.getUserMedia = async (constraints = {}) => {
    devices.requests.push(constraints)
    if (devices.refuseWith) throw devices.refuseWith
    const wanted = readDeviceId(constraints)
    const microphone = present.find(({ deviceId }) => !wanted || deviceId === wanted)
    if (!microphone) throw new DOMException('Requested device not found', 'NotFoundError')
    devices.idsHidden = false
    return await open(microphone.wav, microphone.deviceId, microphone.label)
  }
  media.getDisplayMedia = async () => {
    shareRequests += 1
    await devices.picker
    if (!devices.sharedSound) throw new DOMException('Permission denied by user', 'NotAllowedError')
    return await open(devices.sharedSound, 'shared', 'Shared tab')
  }
  return devices
}

/** What the platform does when a device is pulled out or a share is ended. */
export function endTrack(track: MediaStreamTrack): void {
  track.stop()
  track.dispatchEvent(new Event('ended'))
}

const describeInput = ({ deviceId, label }: WavMicrophone): MediaDeviceInfo => {
  const info = { deviceId, label, groupId: deviceId, kind: 'audioinput' as const }
  return { ...info, toJSON: () => info }
}

function readDeviceId({ audio }: MediaStreamConstraints): string | undefined {
  const wanted = typeof audio === 'object' ? audio.deviceId : undefined
  return (wanted as ConstrainDOMStringParameters | undefined)?.exact as string | undefined
}

async function play(context: AudioContext, wav: ArrayBuffer): Promise<MediaStream> {
  const player = context.createBufferSource()
  player.buffer = await context.decodeAudioData(wav.slice())
  player.loop = true
  const output = context.createMediaStreamDestination()
  player.connect(output)
  player.start()
  return output.stream
}
