/**
 * What a frame of sound costs the interface thread in the pipeline with the most work: paced, observed and
 * diagnosed in the page itself, as on a machine where the worker could not start.
 */
import { ref } from 'vue'
import type { AudioFrameMeta } from '@/audio'
import { openBenchSound } from './benchSound'

export interface FrameBenchResult {
  /** For routing, observation and recording copy of one frame. */
  readonly costMs: number
}

const FRAME_SAMPLES = 2048
const FRAME_MS = 128
const ROUNDS = 60
const WARM_UP_ROUNDS = 5
/** Browsers round the clock, so a single frame can't be timed. */
const FRAMES_A_ROUND = 100

/** Speech never repeats itself, and repeated sound is treated in its own way. */
const makeSound = (): Int16Array =>
  Int16Array.from({ length: FRAME_SAMPLES }, () => Math.round((Math.random() - 0.5) * 20_000))

/** Takes every frame at once. */
const SOCKET = {
  isConnected: ref(true),
  clientConnectionId: ref('1'),
  send: () => true,
  sendBinary: () => true,
  getBufferedAmount: () => 0,
  getUplinkDiagnosticState: () => ({}),
  getDiagnosticProperties: () => ({}),
  getSoundDelayMs: () => 0,
  setAudioGate: () => {},
  setWorkerSoundLossListener: () => {},
  isWorkerTransportEnabled: () => false,
  beginWorkerAudioObservation: () => false,
  endWorkerAudioObservation: () => {},
  beginWorkerAudioDiagnostics: () => false,
  endWorkerAudioDiagnostics: () => {},
}

export async function runFrameBench(): Promise<FrameBenchResult> {
  const clock = performance.now.bind(performance)
  const begunAt = clock()
  const recording: Int16Array[] = []
  const deliver = await openBenchSound({
    model: '1.1',
    socket: SOCKET,
    pushToRecording: (frame) => void recording.push(frame.slice()),
  })
  let captured = 0

  function capture(frame: Int16Array): void {
    captured += 1
    const meta: AudioFrameMeta = {
      source: 'web_audio',
      captureMode: 'stable_v1',
      captureSequence: captured,
      captureAudioTimeMs: captured * FRAME_MS,
      callbackAtMs: captured * FRAME_MS,
      audioContextState: 'running',
    }
    deliver(frame, meta)
  }

  function timeRound(): number {
    const frames = Array.from({ length: FRAMES_A_ROUND }, makeSound)
    const begin = clock()
    for (const frame of frames) capture(frame)
    const cost = (clock() - begin) / FRAMES_A_ROUND
    if (recording.length !== FRAMES_A_ROUND) throw new Error('frames were lost')
    recording.length = 0
    return cost
  }

  // The uplink is paced by the clock, so it has to run as fast as the sound does here.
  performance.now = () => begunAt + captured * FRAME_MS
  try {
    const costs = Array.from({ length: WARM_UP_ROUNDS + ROUNDS }, timeRound).slice(WARM_UP_ROUNDS)
    // Of the quicker rounds: whatever else the machine does can only add to a round.
    return { costMs: costs.toSorted((a, b) => a - b)[ROUNDS / 5]! }
  } finally {
    performance.now = clock
  }
}
