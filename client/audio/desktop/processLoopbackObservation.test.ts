/*
 * Plays chunks and time against the observation and reads the reported event names back from a
 * mock. The observation is module state, so each test begins one beforehand and ends it
 * afterwards, which also clears its timers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import {
  beginProcessLoopbackObservation,
  endProcessLoopbackObservation,
  observeProcessLoopbackPcm,
} from './processLoopbackObservation'

vi.mock('@/core/diagnostics', () => ({ reportAudioDiagnostic: vi.fn() }))

const names = (): string[] =>
  vi
    .mocked(reportAudioDiagnostic)
    .mock.calls.map(([name]) => name.replace('windows_system_audio_process_loopback_', ''))
/**
 * Only the volume matters to these tests; 5 counts as silence and 6 as sound.
 */
const hear = (volume: number): void =>
  observeProcessLoopbackPcm({
    volume,
    sampleRate: 48_000,
    channels: 1,
    frames: 1024,
    resampledLength: 341,
    recordingState: 'IDLE',
    hasAudioDataListener: false,
  })

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  beginProcessLoopbackObservation({ start_mode: 'exclude' })
})
afterEach(() => {
  endProcessLoopbackObservation()
  vi.useRealTimers()
})

it('reports a helper that delivers nothing, then late, then silence', () => {
  // The chunk arrives just after the 3000 ms deadline. Another 7000 ms complete the 10,000 ms
  // window, which a volume of 5 does not cancel.
  vi.advanceTimersByTime(3000)
  hear(5)
  vi.advanceTimersByTime(7000)
  expect(names()).toEqual(['first_pcm_timeout', 'first_pcm_received', 'silent_window'])
  expect(vi.mocked(reportAudioDiagnostic).mock.lastCall![1]).toMatchObject({
    native_pcm_received: true,
    start_mode: 'exclude',
  })
})

it('reports the first sound once, and nothing after the end', () => {
  // The 6 triggers both reports at once; 50 and 0 then return early because sound has been heard.
  for (const volume of [6, 50, 0]) hear(volume)
  vi.advanceTimersByTime(60_000)
  expect(names()).toEqual(['first_pcm_received', 'first_non_silent_pcm_received'])
  // Ending at once clears both timers, and the later chunk finds no observation, so the count
  // stays at two.
  beginProcessLoopbackObservation({})
  endProcessLoopbackObservation()
  vi.advanceTimersByTime(60_000)
  hear(50)
  expect(names()).toHaveLength(2)
})
