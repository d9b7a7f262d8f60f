/**
 * How long a finished frame takes from the audio thread to the service's end of the socket: on our path
 * (worklet, worker with its gates, recording copy, diagnostics and paced queue) and on the shortest one
 * there is, a worker that sends what the worklet posts. Both carry sound at the same time, half a frame
 * apart, so that a busy machine slows both.
 */
import { PROCESSOR_NAME, REALTIME_PCM_FRAME_SAMPLES, ensureRealtimePcmCaptureWorklet } from '@/audio/pcm'
import { CoreTransWorkerTransport } from '../page/workerTransport'
import { default as processorsUrl } from './benchProcessors.ts?worker&url'
import { renderHeavily } from './renderHeavily'

const SAMPLE_RATE = 16000
/** Until the scripts are compiled and the frames of the cold start are caught up with. */
const WARM_UP_FRAMES = 60
/** Until the page is as busy as it gets. */
const SETTLING_FRAMES = 40

export interface UplinkBenchOptions {
  /** Address of an `uplinkBenchServer`. */
  socketUrl: string
  /** Measured frames in each part; one takes 128 ms. */
  frames?: number
}

/** Milliseconds from the finished frame to its arrival. */
export interface UplinkDelays {
  median: number
  p95: number
  worst: number
}

export interface UplinkComparison {
  ours: UplinkDelays
  bare: UplinkDelays
  /** Our median as a multiple of the bare one. */
  ratio: number
}

export interface UplinkBenchResult {
  idlePage: UplinkComparison
  renderingPage: UplinkComparison
}

interface Arrival {
  index: number
  receivedAtMs: number
}

/** What became of the frames of one path, in order. */
class UplinkLog {
  private readonly finishedAt: number[] = []
  private readonly receivedAt: number[] = []
  private wanted = 0
  private onWanted: () => void = () => undefined

  noteFinished(at: number): void {
    this.finishedAt.push(at)
    this.checkWanted()
  }

  noteReceived({ index, receivedAtMs }: Arrival): void {
    this.receivedAt[index] = receivedAtMs
    this.checkWanted()
  }

  /** Frames of which both times are known. */
  get known(): number {
    return Math.min(this.finishedAt.length, this.receivedAt.length)
  }

  waitFor(frames: number): Promise<void> {
    return new Promise((resolve) => {
      this.wanted = frames
      this.onWanted = resolve
    })
  }

  private checkWanted(): void {
    if (this.known >= this.wanted) this.onWanted()
  }

  delays(from: number, to: number): UplinkDelays {
    const sorted = this.receivedAt
      .slice(from, to)
      .map((at, index) => at - this.finishedAt[from + index]!)
      .sort((a, b) => a - b)
    const share = (part: number): number =>
      sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * part))]!
    return { median: share(0.5), p95: share(0.95), worst: share(1) }
  }
}

function capture(
  context: AudioContext,
  log: UplinkLog,
  processor: string,
  lateBySamples: number,
): MessagePort {
  const processorOptions = { lateBySamples, outputFrameSamples: REALTIME_PCM_FRAME_SAMPLES }
  const source = new AudioWorkletNode(context, 'bench-frame-source', { numberOfInputs: 0, processorOptions })
  source.port.addEventListener('message', ({ data }) => log.noteFinished(data))
  source.port.start()
  const node = new AudioWorkletNode(context, processor, { processorOptions })
  source.connect(node).connect(context.destination)
  return node.port
}

/** Everything that a live task switches on is on. */
async function openOurUplink(socketUrl: string, port: MessagePort, log: UplinkLog): Promise<() => void> {
  let worker: Worker | undefined
  const transport = new CoreTransWorkerTransport(() => {
    worker = new Worker(new URL('../worker/coreTransWebsocketWorker.ts', import.meta.url), { type: 'module' })
    return worker
  })
  transport.setEnabled(true)
  await transport.connect(socketUrl)
  const isRunning = new Promise<void>((resolve) => {
    transport.subscribe((event) => {
      if (event.type !== 'message') return
      const message = JSON.parse(event.data)
      if (message.action === 'start_response') resolve()
      else if (message.action !== 'pong') log.noteReceived(message)
    })
  })
  transport.sendText(JSON.stringify({ action: 'start' }))
  await isRunning
  transport.beginAudioDiagnostics({ supportedVersion: 1, pipeline: 'stable_v1', captureMode: 'stable_v1' })
  transport.beginAudioObservation({
    uplinkEvidence: true,
    taskId: 1,
    pipeline: 'stable_v1',
    model: '1.1',
    languagePairs: 'en-zh',
  })
  transport.startRecordingCopy(
    () => undefined,
    (error) => console.error(error),
  )
  transport.attachAudioWorkletPort(port)
  return () => worker?.terminate()
}

async function openBareUplink(socketUrl: string, port: MessagePort, log: UplinkLog): Promise<() => void> {
  const worker = new Worker(new URL('./bareUplinkWorker.ts', import.meta.url), { type: 'module' })
  await new Promise<void>((resolve) => {
    worker.addEventListener('message', ({ data }) => {
      if (data === 'open') resolve()
      else log.noteReceived(JSON.parse(data))
    })
    worker.postMessage({ socketUrl, port }, [port])
  })
  return () => worker.terminate()
}

export async function runUplinkBench({
  socketUrl,
  frames = 120,
}: UplinkBenchOptions): Promise<UplinkBenchResult> {
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  await context.suspend()
  await ensureRealtimePcmCaptureWorklet(context)
  await context.audioWorklet.addModule(processorsUrl)
  const ours = new UplinkLog()
  const bare = new UplinkLog()

  async function compare(framesBefore: number): Promise<UplinkComparison> {
    const from = Math.max(ours.known, bare.known) + framesBefore
    const to = from + frames
    await Promise.all([ours.waitFor(to), bare.waitFor(to)])
    const [our, other] = [ours.delays(from, to), bare.delays(from, to)]
    return { ours: our, bare: other, ratio: our.median / other.median }
  }

  const close = await Promise.all([
    openOurUplink(socketUrl, capture(context, ours, PROCESSOR_NAME, 0), ours),
    openBareUplink(
      socketUrl,
      capture(context, bare, 'bench-bare-capture', REALTIME_PCM_FRAME_SAMPLES / 2),
      bare,
    ),
  ])
  await context.resume()
  try {
    const idlePage = await compare(WARM_UP_FRAMES)
    const stopRendering = renderHeavily()
    const renderingPage = await compare(SETTLING_FRAMES)
    stopRendering()
    return { idlePage, renderingPage }
  } finally {
    for (const end of close) end()
    await context.close()
  }
}
