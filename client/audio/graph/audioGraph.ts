import { answerOr, sleep } from '@shared/util/time'
import { isAndroidApp } from '@/core/platform'
import { keyedError } from '../failures'
import { isNativeCaptureActive, type CaptureState } from '../state'
import { createCaptureContext } from './captureContext'

const SETTLE_MS = 50
/** A browser may leave a resume open for ever, and source switches and later attempts wait for it. */
const RESUME_LIMIT_MS = 5000
const BACKGROUND_CHECK_MS = 200

/** The store's one audio graph: made when needed, kept running, closed with its sources. */
export interface AudioGraph {
  /** The stream is the one that will be connected. */
  getOrCreateAudioContext(stream: MediaStream): AudioContext
  /** True when the graph runs or was resumed. */
  resumeAudioContext(context: AudioContext): Promise<boolean>
  ensureAudioContextRunning(context: AudioContext): Promise<void>
  attemptAudioContextRecovery(): Promise<boolean>
  closeAudioContext(): void
  startBackgroundContextMonitor(): void
  stopBackgroundContextMonitor(): void
}

export const isStalled = (context: AudioContext | null): context is AudioContext =>
  context?.state === 'suspended' || context?.state === 'interrupted'

const isRunning = (context: AudioContext): boolean => context.state === 'running'

export function createAudioGraph(state: CaptureState): AudioGraph {
  let monitor: ReturnType<typeof setInterval> | undefined
  /** Some browsers take a while to close a graph, and call it running until then. */
  const closing = new WeakSet<AudioContext>()

  function getOrCreateAudioContext(stream: MediaStream): AudioContext {
    const current = state.audioContext
    if (current && current.state !== 'closed' && !closing.has(current)) return current
    // Android would hold its voice route open for a graph that can be heard.
    const isSilent = isAndroidApp() && 'setSinkId' in AudioContext.prototype
    const context = createCaptureContext(stream, isSilent ? { sinkId: { type: 'none' } } : {})
    console.info('[AudioContext] created', context.sampleRate, context.state)
    state.audioContext = context
    return context
  }

  async function resumeAudioContext(context: AudioContext): Promise<boolean> {
    if (!isStalled(context)) return true
    console.info('[AudioContext] resuming from', context.state)
    try {
      await context.resume()
      console.info('[AudioContext] resumed:', context.state)
      return true
    } catch (error) {
      console.error('[AudioContext] resume failed:', error)
      return false
    }
  }

  async function ensureAudioContextRunning(context: AudioContext): Promise<void> {
    if (context.state === 'running') return
    const resumed = await answerOr(RESUME_LIMIT_MS, resumeAudioContext(context), false)
    if (!resumed) throw keyedError('transRecord.audioInitFailed', 'audio graph does not run')
    if (!isRunning(context)) await sleep(SETTLE_MS)
    if (!isRunning(context)) console.warn('[AudioContext] still', context.state)
  }

  async function attemptAudioContextRecovery(): Promise<boolean> {
    if (isNativeCaptureActive(state)) return true
    if (!state.audioContext || state.isRecovering) return false
    state.isRecovering = true
    try {
      return await answerOr(RESUME_LIMIT_MS, resumeAudioContext(state.audioContext), false)
    } finally {
      state.isRecovering = false
    }
  }

  function closeAudioContext(): void {
    const context = state.audioContext
    if (!context || context.state === 'closed' || closing.has(context)) return
    closing.add(context)
    context.close().catch((error: unknown) => console.warn('[AudioContext] did not close:', error))
  }

  function stopBackgroundContextMonitor(): void {
    clearInterval(monitor)
    monitor = undefined
  }

  /** Phones and browsers suspend the graph of a hidden page while a task still needs it. */
  function startBackgroundContextMonitor(): void {
    stopBackgroundContextMonitor()
    if (state.nativeOwnerActive || !state.audioContext) return
    monitor = setInterval(() => {
      if (state.isAppInBackground && isStalled(state.audioContext)) void attemptAudioContextRecovery()
    }, BACKGROUND_CHECK_MS)
  }

  return {
    getOrCreateAudioContext,
    resumeAudioContext,
    ensureAudioContextRunning,
    attemptAudioContextRecovery,
    closeAudioContext,
    startBackgroundContextMonitor,
    stopBackgroundContextMonitor,
  }
}
