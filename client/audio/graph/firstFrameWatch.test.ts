/*
 * Drives the first-frame watch on fake timers against a stubbed graph and pipeline, and judges it
 * by the ordered list of stages and reasons it reports. Every test begins with a state that the
 * watch accepts: macOS, system sound alone, a running recording and a suspended context. A test
 * then changes one condition, moves the clock past the watch's limits, and checks whether a node
 * was installed or disposed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { FirstFrameReport } from '../members'
import { createCaptureState, type CaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import { createFirstFrameWatch } from './firstFrameWatch'

let state: CaptureState
let context: { state: AudioContextState }
let reports: string[]
let controller: AbortController
/**
 * The mocked install does not raise this generation, so the number the watch remembered stays
 * valid throughout a test.
 */
const pipeline = {
  generation: 3,
  hasNode: true,
  createDeliveringCaptureNode: vi.fn(async () => ({ dispose: vi.fn() })),
  installCaptureNode: vi.fn(),
}
const resumeAudioContext = vi.fn(async () => {
  context.state = 'running'
  return true
})

const watch = () =>
  createFirstFrameWatch(state, { resumeAudioContext }, pipeline)(
    controller.signal,
    () => true,
    ({ stage, reason }: FirstFrameReport) => reports.push(`${stage} ${reason}`),
  )

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  window.desktopAPI = { platform: 'darwin' }
  reports = []
  controller = new AbortController()
  context = { state: 'suspended' }
  state = createCaptureState()
  Object.assign(state, {
    activeStream: fakeStream(),
    audioContext: context,
    currentSourceType: 'system',
    currentSystemAudioSourceType: 'desktop-desktop-excluding-self',
    systemEnabled: true,
    deviceState: 'READY',
    recordingState: 'RECORDING',
  })
})
afterEach(() => {
  delete window.desktopAPI
  vi.useRealTimers()
})

it('wakes the graph and builds a new node when no frame comes', async () => {
  watch()!.connected()
  // The missing frame is noticed at 1500 ms. The resume settles at once, and the rebuild follows
  // 1200 ms later.
  await vi.advanceTimersByTimeAsync(1500 + 1200)
  expect(reports).toEqual([
    'capture_start suspended',
    'pipeline_created suspended',
    'first_pcm_timeout suspended',
    'context_resume suspended',
    'context_resume running',
    'pipeline_rebuild pending',
    'pipeline_rebuild ok',
  ])
  expect(pipeline.installCaptureNode).toHaveBeenCalledOnce()
  // The watch has ended itself after the rebuild, so its five-second limit must not add a late
  // timeout.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reports).toHaveLength(7)
})

it('gives up on a graph that does not wake within a second', async () => {
  // This resume never settles, so only the limit can end the watch, at 1500 + 1000 = 2500 ms.
  resumeAudioContext.mockReturnValueOnce(new Promise(() => {}))
  watch()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reports.at(-1)).toBe('context_resume timeout')
  expect(pipeline.installCaptureNode).not.toHaveBeenCalled()
})

it('disposes a node that came too late', async () => {
  context.state = 'running'
  const dispose = vi.fn()
  pipeline.createDeliveringCaptureNode.mockImplementationOnce(async () => {
    // The recording ends while the node is being built, which the watch can notice only after its
    // await.
    state.recordingState = 'IDLE'
    return { dispose }
  })
  watch()
  await vi.advanceTimersByTimeAsync(1500)
  expect(dispose).toHaveBeenCalledOnce()
  expect(pipeline.installCaptureNode).not.toHaveBeenCalled()
})

it('ends with its caller, and watches nothing but macOS sound alone', async () => {
  // A plain stop reports nothing, while the abort below adds a cancellation. That makes three
  // reports for two watches.
  watch()!.stop()
  watch()
  controller.abort()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reports).toEqual([
    'capture_start suspended',
    'capture_start suspended',
    'recovery_cancelled cancelled',
  ])

  controller = new AbortController()
  state.currentSourceType = 'mixed'
  expect(watch()).toBeUndefined()
})
