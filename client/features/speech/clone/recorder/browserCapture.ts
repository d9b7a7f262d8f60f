/** Records a sample with the page's own media recorder. */
import { fieldsOf } from '@shared/util/record'
import { phoneAudioPort } from '@/audio'
import { isUiForeground } from '@/core/platform'
import { type Capture, type CaptureOptions, reportCapture } from './capture'

const VOICE_CLONE_LEVEL_INTERVAL_MS = 80
const SLICE_MS = 250
const LEVEL_WINDOW_SAMPLES = 1024
const LEVEL_GAIN = 2.1
const PREFERRED_TYPE = 'audio/webm;codecs=opus'

export const canCaptureInBrowser = (): boolean =>
  typeof navigator.mediaDevices?.getUserMedia === 'function' && typeof MediaRecorder !== 'undefined'

const isMissing = (error: unknown): boolean =>
  ['OverconstrainedError', 'NotFoundError'].includes(String(fieldsOf(error).name))

/**
 * An exact id makes a missing device fail instead of being swapped silently. openMicrophone relies
 * on that to ask again without an id.
 */
const requestMicrophone = (deviceId?: string | null): Promise<MediaStream> =>
  phoneAudioPort.openMicrophoneWithInputRoute({
    audio: {
      ...(deviceId && deviceId !== 'default' && { deviceId: { exact: deviceId } }),
      echoCancellation: true,
      noiseSuppression: true,
      autoGainControl: true,
    },
  })

async function openMicrophone({ deviceId, signal, onLost }: CaptureOptions): Promise<MediaStream> {
  const stream = await requestMicrophone(deviceId).catch((error: unknown) => {
    // The chosen microphone may be unplugged just now.
    if (!deviceId || !isMissing(error)) throw error
    return requestMicrophone()
  })
  function close(): void {
    for (const track of stream.getTracks()) track.stop()
    reportCapture('clone_end', { requestedId: deviceId, track: stream.getAudioTracks()[0] })
  }
  // An abort while the microphone was opening has already fired its event, so a listener added now
  // would never run; the stream is closed by hand before the throw.
  if (signal.aborted) close()
  signal.throwIfAborted()
  signal.addEventListener('abort', close)
  // Listens only until the abort, so that a track ending later is not taken for a loss.
  for (const track of stream.getTracks()) track.addEventListener('ended', onLost, { signal })
  return stream
}

function measureLevels(stream: MediaStream, signal: AbortSignal, report: (level: number) => void): void {
  // The recording goes on without a level.
  if (typeof AudioContext === 'undefined') return
  const note = (error: unknown): void => console.debug('[VoiceCloneRecorder] level meter:', error)
  const context = new AudioContext()
  signal.addEventListener('abort', () => void context.close().catch(note))
  // Not waited for: a context that may not start never answers, and the recording must still end in time.
  if (context.state === 'suspended') context.resume().catch(note)
  const analyser = new AnalyserNode(context, { fftSize: LEVEL_WINDOW_SAMPLES })
  const source = context.createMediaStreamSource(stream)
  source.connect(analyser)

  const samples = new Uint8Array(LEVEL_WINDOW_SAMPLES)
  const timer = setInterval(() => {
    if (!isUiForeground.value) return
    analyser.getByteTimeDomainData(samples)
    // The bytes are centred on 128. The root of their mean square is the loudness: samples that
    // all lie 32 off the centre give 0.25, and the gain makes that 0.525.
    const power = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0) / samples.length
    report(Math.min(1, LEVEL_GAIN * Math.sqrt(power)))
  }, VOICE_CLONE_LEVEL_INTERVAL_MS)
  // Without this the interval would go on measuring a closed context.
  signal.addEventListener('abort', () => {
    clearInterval(timer)
    source.disconnect()
  })
}

/**
 * Opens the microphone, then starts the recorder and the level meter on the same stream. The
 * signal ends all three, while stop() ends only the recorder and collects its slices; the
 * microphone stays open until the caller aborts.
 */
export async function startBrowserCapture(options: CaptureOptions): Promise<Capture> {
  const { signal, deviceId, onLevel, onLost } = options
  const stream = await openMicrophone(options)
  // An abort may also fall between the opening and this line. The stream is closed then, and no
  // recorder may start on it.
  signal.throwIfAborted()
  const recorder = new MediaRecorder(
    stream,
    MediaRecorder.isTypeSupported(PREFERRED_TYPE) ? { mimeType: PREFERRED_TYPE } : undefined,
  )
  const slices: Blob[] = []
  // Not tied to the signal, unlike the error listener: the last slice arrives only after the
  // recorder was told to stop.
  recorder.addEventListener('dataavailable', ({ data }) => data.size > 0 && slices.push(data))
  recorder.addEventListener('error', onLost, { signal })
  // Created before anything can stop the recorder, so that stop() also resolves when the event
  // came earlier.
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
  const halt = (): void => {
    // Both stop() and an abort lead here, in either order, and only the first may act.
    if (recorder.state !== 'inactive') recorder.stop()
  }
  signal.addEventListener('abort', halt)

  const startedAt = performance.now()
  const elapsedMs = (): number => performance.now() - startedAt
  recorder.start(SLICE_MS)
  measureLevels(stream, signal, (level) => onLevel(level, elapsedMs()))
  reportCapture('clone_ready', { requestedId: deviceId, track: stream.getAudioTracks()[0] })

  return {
    async stop() {
      // The recorder may leave its type empty.
      const type = recorder.mimeType || 'audio/webm'
      halt()
      await stopped
      return { blob: new Blob(slices, { type }), durationMs: elapsedMs() }
    },
  }
}
