// @vitest-environment node
import { expect, it } from 'vitest'
import { createUplinkEvidence } from './evidence'
import type { UplinkEvidence } from './evidence'
import { createUplinkGauge } from './gauge'
import type { UplinkEvidenceSample } from './gauge'

/**
 * Each picture comes from a real gauge whose clock stands still at `at`. Its gate defaults to
 * `sent` and its sent audio to `at`, so a later picture shows that more sound has left, which
 * recovery needs.
 */
function setup() {
  const records: UplinkEvidence[] = []
  const evidence = createUplinkEvidence((record) => records.push(record))
  const sample = (at: number, queue: number, more: Partial<UplinkEvidenceSample> = {}) => {
    const blank = createUplinkGauge(() => at).read(queue, 0, {})
    const taken = { ...blank, gate: 'sent' as const, sent: at, ...more }
    evidence.sample(taken)
    return taken
  }
  const kinds = (): string[] => records.map(({ kind }) => kind)
  return { records, evidence, sample, kinds }
}

it('tells a stall by its beginning, its length and its end', () => {
  const { records, evidence, sample, kinds } = setup()
  // Evidence has not begun yet, so this picture leaves no trace.
  sample(0, 0)
  expect(kinds()).toEqual([])
  evidence.begin()
  sample(0, 0)
  const origin = sample(1000, 1000, { gate: 'not_ready' })
  sample(5000, 3000, { gate: 'not_ready' })
  sample(11000, 6000, { gate: 'high_water' })
  // The calm starts here, at 12000; 13999 is one millisecond short of the 2000 that recovery
  // takes, and 14000 reaches it.
  sample(12000, 700)
  sample(13999, 700)
  sample(14000, 700)
  expect(kinds()).toEqual(['health', 'backlog', 'ongoing', 'recovered'])
  expect(records.at(-1)).toMatchObject({ epoch: 1, episode: 1, origin, firstDrop: null })
})

it('counts the records that came too close together', () => {
  const { records, evidence, sample, kinds } = setup()
  evidence.begin()
  // The first stall writes its backlog and its recovery. The next two stalls fall within ten
  // seconds of those, so their four records are withheld, and the health record at 12000 carries
  // the count.
  for (const start of [0, 4000, 8000]) {
    sample(start, 1200, { gate: 'not_ready' })
    sample(start + 100, 0)
    sample(start + 2200, 0)
  }
  evidence.end(sample(12000, 0))
  expect(kinds()).toEqual(['backlog', 'recovered', 'health', 'end'])
  expect(records.map(({ suppressed }) => suppressed)).toEqual([0, 0, 4, 0])
  expect(records.at(-1)?.episode).toBe(3)
})

it('keeps eight samples, and the one before sound was lost', () => {
  const { records, evidence, sample } = setup()
  evidence.begin()
  for (let second = 0; second < 20; second += 1) sample(second * 1000, 2000, { gate: 'not_ready' })
  // This comes only 500 ms after the last kept picture, but a drop is kept whatever the spacing
  // and pushes out the oldest.
  const before = createUplinkGauge(() => 19500).read(10100, 0, {})
  evidence.sample(before, true)
  const record = records.at(-1)
  expect(record).toMatchObject({ kind: 'drop_before_cleanup', firstDrop: before })
  expect(record?.samples).toHaveLength(8)
  expect(record?.samples.at(-1)).toBe(before)
})
