/** How long a call's sound takes on its way out, and on its way in. */
import { sleep } from '@shared/util/time'
import {
  createSocketClass,
  createSource,
  type DirectSocketOptions,
  runDirectSocketBench,
  type UplinkLog,
} from '@/realtime/task/bench/directSocketBench'
import { CHUNK_LEAD_SECONDS } from '../runtime/playback/chunks'
import { createCallLinkRuntime } from '../runtime/runtime'

const ROUNDS = 40
/** A tenth of a second of speech. */
const CHUNK = btoa('\x10\x20'.repeat(2400))

const createRuntime = () => createCallLinkRuntime({ onDeviceError: (key) => console.error(key) })

/** Connects the runtime, and returns what speaks to it as the service. */
async function connect(runtime: ReturnType<typeof createRuntime>, url: string, Socket: typeof WebSocket) {
  const { WebSocket: plainSocket } = window
  let listener: EventListener | undefined
  window.WebSocket = class extends Socket {
    override addEventListener(type: string, added: EventListener): void {
      // The last one to listen is the runtime.
      if (type === 'message') listener = added
      super.addEventListener(type, added)
    }
  }
  await runtime.connect(url)
  window.WebSocket = plainSocket
  return (message: object): void => listener?.(new MessageEvent('message', { data: JSON.stringify(message) }))
}

/** The call captures from the measurement's own context, whose source knows when each frame was finished. */
async function openCallUplink(context: AudioContext, socketUrl: string, log: UplinkLog): Promise<() => void> {
  const { AudioContext: plainContext } = window
  const source = createSource(context, log, 0)
  const borrowed = Object.assign(context, { createMediaStreamSource: () => source, resume: async () => {} })
  const runtime = createRuntime()
  window.AudioContext = new Proxy(plainContext, {
    construct: (Context, [options]) =>
      options?.sampleRate === context.sampleRate ? borrowed : new Context(options),
  })
  await runtime.prepareMicrophone(null)
  window.AudioContext = plainContext
  Reflect.deleteProperty(context, 'resume')
  const say = await connect(runtime, socketUrl, createSocketClass(log))
  say({ action: 'start_response' })
  return runtime.disconnect
}

export const runCallUplinkBench = (options: DirectSocketOptions) =>
  runDirectSocketBench(options, openCallUplink)

/** Median ms from a chunk's arrival to the moment for which it is scheduled, beyond the intended lead. */
export async function runCallPlaybackBench({ socketUrl }: DirectSocketOptions): Promise<number> {
  const runtime = createRuntime()
  await runtime.prepareMicrophone(null)
  const say = await connect(runtime, socketUrl, createSocketClass({ finishedAt: [], receivedAt: [] }))
  const { start } = AudioBufferSourceNode.prototype
  const delays: number[] = []
  let arrivedAt = 0
  AudioBufferSourceNode.prototype.start = function (this: AudioBufferSourceNode, when = 0) {
    start.call(this, when)
    delays.push(performance.now() - arrivedAt + (when - this.context.currentTime - CHUNK_LEAD_SECONDS) * 1000)
  }
  for (let seq = 0; seq < ROUNDS; seq += 1) {
    // Each chunk finds the playback at rest.
    await sleep(seq === 0 ? 1000 : 200)
    arrivedAt = performance.now()
    say({ action: 'tts_audio_chunk', data: { audio: CHUNK, seq, final: true } })
  }
  AudioBufferSourceNode.prototype.start = start
  runtime.dispose()
  if (delays.length < ROUNDS) throw new Error('chunks were lost')
  return delays.toSorted((a, b) => a - b)[ROUNDS / 2]!
}
