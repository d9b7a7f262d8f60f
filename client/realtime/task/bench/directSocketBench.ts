/**
 * How long a finished frame takes to the service's end of the socket for models without a
 * worker, where the page captures and sends, and on the shortest one in a page: a worklet posts, and a
 * socket sends at once. Both carry sound at the same time, half a frame apart, as a busy machine slows both.
 */
import { sleep } from '@shared/util/time'
import { createRealtimePcmCaptureNode } from '@/audio'
import { REALTIME_PCM_FRAME_SAMPLES } from '@/audio/pcm'
import { useWebsocket } from '../../line'
import { default as processorsUrl } from '../../line/bench/benchProcessors.ts?worker&url'
import { openBenchSound } from './benchSound'

const SAMPLE_RATE = 16_000
const WARM_UP_FRAMES = 30
/** What the audio thread renders at once: 128 samples. */
const BLOCK_MS = 8
const HALF_A_FRAME = REALTIME_PCM_FRAME_SAMPLES / 2
const PONG = JSON.stringify({ action: 'pong' })

export interface DirectSocketOptions {
  /** Address of an `uplinkBenchServer`. */
  socketUrl: string
  /** Measured frames; one takes 128 ms. */
  frames?: number
}

/** Median ms from the finished frame to its arrival. */
export interface DirectSocketResult {
  readonly ours: number
  readonly bare: number
}

export interface UplinkLog {
  readonly finishedAt: number[]
  readonly receivedAt: number[]
}

/** Notes the arrivals that the service reports, and answers what else a client says. */
export function createSocketClass(log: UplinkLog) {
  return class LoggedSocket extends WebSocket {
    constructor(url: string | URL) {
      super(url)
      this.addEventListener('message', (event) => {
        if (event.data === PONG) return
        event.stopImmediatePropagation()
        const { index, receivedAtMs } = JSON.parse(event.data)
        log.receivedAt[index] = receivedAtMs
      })
    }

    override send(data: string | ArrayBuffer): void {
      if (typeof data !== 'string') super.send(data)
      else queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data: PONG })))
    }
  }
}

/** Makes sound, and notes when each frame of it was complete. */
export function createSource(context: AudioContext, log: UplinkLog, lateBySamples: number): AudioWorkletNode {
  const source = new AudioWorkletNode(context, 'bench-frame-source', {
    numberOfInputs: 0,
    processorOptions: { lateBySamples },
  })
  source.port.addEventListener('message', ({ data }) => log.finishedAt.push(data))
  source.port.start()
  return source
}

async function openOurUplink(context: AudioContext, socketUrl: string, log: UplinkLog): Promise<() => void> {
  const { WebSocket: plainSocket } = window
  window.WebSocket = createSocketClass(log)
  const socket = useWebsocket({ connectionRole: 'core-trans' })
  await socket.connect(socketUrl)
  window.WebSocket = plainSocket
  const onPcm = await openBenchSound({ model: '1.0', socket, pushToRecording: () => {} })
  const source = createSource(context, log, 0)
  // In place of a microphone, whose sound would come late by a time of its own.
  context.createMediaStreamSource = () => source as unknown as MediaStreamAudioSourceNode
  const node = await createRealtimePcmCaptureNode({
    context,
    stream: new MediaStream(),
    mode: 'legacy',
    onPcm,
    keepPort: true,
  })
  return () => {
    node.dispose()
    socket.cleanup()
  }
}

async function openBareUplink(context: AudioContext, socketUrl: string, log: UplinkLog): Promise<() => void> {
  const socket = new (createSocketClass(log))(socketUrl)
  await new Promise((resolve) => socket.addEventListener('open', resolve))
  const node = new AudioWorkletNode(context, 'bench-bare-capture', {
    processorOptions: { lateBySamples: HALF_A_FRAME },
  })
  node.port.addEventListener('message', ({ data }) => socket.send(data))
  node.port.start()
  createSource(context, log, HALF_A_FRAME).connect(node).connect(context.destination)
  return () => socket.close()
}

/** A capture in the page may miss a block of sound now and then; from then on its frames end a block later. */
function medianDelay({ finishedAt, receivedAt }: UplinkLog, to: number): number {
  const delays = receivedAt
    .slice(WARM_UP_FRAMES, to)
    .map((at, index) => (at - finishedAt[WARM_UP_FRAMES + index]!) % BLOCK_MS)
  return delays.toSorted((a, b) => a - b)[Math.floor(delays.length / 2)]!
}

export async function runDirectSocketBench(
  { socketUrl, frames = 80 }: DirectSocketOptions,
  openOurs = openOurUplink,
): Promise<DirectSocketResult> {
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  await context.suspend()
  await context.audioWorklet.addModule(processorsUrl)
  const ours: UplinkLog = { finishedAt: [], receivedAt: [] }
  const bare: UplinkLog = { finishedAt: [], receivedAt: [] }
  const endings = [await openOurs(context, socketUrl, ours), await openBareUplink(context, socketUrl, bare)]
  const wanted = WARM_UP_FRAMES + frames
  await context.resume()
  while (Math.min(ours.receivedAt.length, bare.receivedAt.length) < wanted) {
    await sleep(100)
  }
  for (const end of endings) end()
  await context.close()
  return { ours: medianDelay(ours, wanted), bare: medianDelay(bare, wanted) }
}
