/*
 * Runs the audio graph against a fake context whose promises stay open, to show that a closing
 * context is not handed out again and that a hanging resume does not block later attempts. Fake
 * timers stand in for the wait.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createCaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import { createAudioGraph, type AudioGraph } from './audioGraph'

/** A browser that answers late: neither a resume nor a close comes to its end. */
class SlowContext {
  state: AudioContextState = 'running'
  readonly resume = vi.fn((): Promise<void> => new Promise(() => {}))
  readonly close = vi.fn((): Promise<void> => new Promise(() => {}))
  /**
   * Returns undefined, so connecting the source throws a TypeError. Context creation treats only
   * NotSupportedError as a refusal and keeps this context.
   */
  readonly createMediaStreamSource = vi.fn()
}

let graph: AudioGraph

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('AudioContext', SlowContext)
  graph = createAudioGraph(createCaptureState())
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('gives out no graph that is being closed', () => {
  const first = graph.getOrCreateAudioContext(fakeStream())
  expect(graph.getOrCreateAudioContext(fakeStream())).toBe(first)
  // The fake still says 'running' after this, so the graph has to remember by itself that it is
  // closing.
  graph.closeAudioContext()
  graph.closeAudioContext()
  expect(first.close).toHaveBeenCalledOnce()
  expect(graph.getOrCreateAudioContext(fakeStream())).not.toBe(first)
})

it('tries again after a resume that the browser left open', async () => {
  const context = graph.getOrCreateAudioContext(fakeStream()) as unknown as SlowContext
  context.state = 'interrupted'
  // Not awaited: it ends only when the timers advance.
  const first = graph.attemptAudioContextRecovery()
  expect(await graph.attemptAudioContextRecovery()).toBe(false)
  expect(context.resume).toHaveBeenCalledOnce()

  // Matches the graph's resume limit, after which the attempt answers false and lets the next one
  // in.
  await vi.advanceTimersByTimeAsync(5000)
  expect(await first).toBe(false)
  context.resume.mockResolvedValueOnce()
  expect(await graph.attemptAudioContextRecovery()).toBe(true)
})
