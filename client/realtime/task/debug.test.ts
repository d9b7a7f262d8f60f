/*
 * Profiles a hundred runs of `playStorm` under fake timers and writes the CPU profile to a
 * temporary file; one run beforehand keeps first-call work out of the samples.
 */
import { it, vi } from 'vitest'
import { Session } from 'node:inspector/promises'
import { writeFileSync } from 'node:fs'
import { playStorm } from './testing/storm'
it('debug', async () => {
  vi.useFakeTimers()
  await playStorm(1)
  const session = new Session()
  session.connect()
  await session.post('Profiler.enable')
  await session.post('Profiler.setSamplingInterval', { interval: 500 })
  await session.post('Profiler.start')
  for (let i = 0; i < 100; i++) await playStorm(i)
  const { profile } = await session.post('Profiler.stop')
  writeFileSync('/tmp/storm.cpuprofile', JSON.stringify(profile))
}, 60000)
