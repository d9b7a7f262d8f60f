import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installPhone } from '@/audio/phone/testing'
import { probeIosRealtimeSession, waitForIosRealtimeAction } from './extension'

const { iosAppAudio: extension } = installPhone('ios')
/**
 * The async variant also lets promise callbacks run between timers, which the polling loop depends
 * on.
 */
const run = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('keeps the messages coming through a status that could not be read, until the answer is there', async () => {
  const answer = waitForIosRealtimeAction('stop_response')
  extension.refuse('getStatus', new Error('busy'))
  await run(2000)
  // A failed status is asked for again after 250 ms, so two seconds bring well over five tries.
  expect(extension.callsOf('getStatus').length).toBeGreaterThan(5)
  extension.say({ action: 'stop_response', data: { status: 'idle' } })
  expect(await answer).toMatchObject({ data: { status: 'idle' } })
  const asked = extension.callsOf('getStatus').length
  await run(2000)
  // Once the answer is there the polling must stop, so the count stays the same.
  expect(extension.callsOf('getStatus')).toHaveLength(asked)
})

it('knows a living connection by its answer, and does not wait for a phone that never takes the ping', async () => {
  const living = probeIosRealtimeSession(new AbortController().signal)
  await run(10)
  // Recognised speech proves the connection as well as a pong does.
  extension.say({ action: 'asr' })
  expect(await living).toBe(true)

  const take = extension.hold('sendControl')
  const given = new AbortController()
  const probes = [
    probeIosRealtimeSession(new AbortController().signal),
    probeIosRealtimeSession(given.signal),
  ]
  await run(10)
  given.abort()
  expect(await probes[1]).toBe(false)
  await run(5000)
  expect(await probes[0]).toBe(false)
  take()

  extension.refuse('sendControl', new Error('no extension'))
  await expect(probeIosRealtimeSession(new AbortController().signal)).rejects.toThrow('no extension')
})
