/** Made-up histories for developers and tests. They lie in the past, and cost none of the account's time. */
import * as v from 'valibot'
import type { Routes } from '../http'
import type { TaskOwner } from '../live/task'
import { invalid } from '../records/access'
import type { Sample } from '../records/meetings'
import { removeRecord } from '../records/removal'
import { addSample } from '../records/samples'
import type { World } from '../world'
import { removeUsage } from './ledger'

const MINUTE_MS = 60_000
const YEAR_DAYS = 365
const FIRST_HOUR = 8
const WORKING_MINUTES = 9 * 60
const DELETED_SHARE = 0.06

type Kind = Partial<Sample> & { minutes: number }

const KINDS: readonly Kind[] = [
  { topic: 'Stand-up', minutes: 12 },
  { topic: 'Supplier call: prices and delivery dates', minutes: 30 },
  { topic: 'Installation planning', minutes: 45 },
  { topic: 'Site visit with the harbour authority', minutes: 25, targets: ['de'] },
  { topic: 'Quarterly review', minutes: 50, modeCode: 'multi_target', targets: ['zh', 'ja'] },
  { minutes: 4 },
  { minutes: 8, modeCode: 'one_way', sourceLang: 'ja', targets: ['en'] },
  { minutes: 6, scenarioCode: 'call_link', targets: ['es'] },
  { minutes: 20, scenarioCode: 'speech_share', modeCode: 'multi_target', targets: ['zh', 'de', 'fr'] },
]

/** From 0 to 1, and the same at every run. */
function createChance(): () => number {
  let state = 20_011
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647
}

function addMeeting(world: World, owner: TaskOwner, day: Date, chance: () => number): boolean {
  const { minutes, ...kind } = KINDS[Math.floor(chance() * KINDS.length)]!
  const seconds = Math.round(minutes * 60 * (0.5 + chance()))
  const startedAt = day.getTime() + Math.floor(chance() * WORKING_MINUTES) * MINUTE_MS
  const endedAt = startedAt + seconds * 1000
  if (endedAt > Date.now()) return false
  const { id } = addSample(world, owner, 0, { ...kind, startedAt, endedAt, seconds })
  if (chance() < DELETED_SHARE) removeRecord(world, id)
  return true
}

/** Goes back from today, with up to so many meetings on a working day. Answers how many it has added. */
function addHistory(world: World, owner: TaskOwner, mostADay: number, days: number, records: number): number {
  const chance = createChance()
  const today = new Date()
  let added = 0
  for (let back = 0; back < days && added < records; back += 1) {
    const day = new Date(today.getFullYear(), today.getMonth(), today.getDate() - back, FIRST_HOUR)
    const isWeekend = day.getDay() % 6 === 0
    let count = Math.floor(chance() * (isWeekend ? 1.15 : mostADay + 1))
    for (; count > 0 && added < records; count -= 1) if (addMeeting(world, owner, day, chance)) added += 1
  }
  return added
}

const Seed = v.object({
  /** The e-mail address or phone number that the user signs in with. */
  target: v.string(),
  workspace: v.optional(v.nullable(v.string()), null),
  /** `none` empties the history in that workspace; the others add to it, and to the records library. */
  history: v.picklist(['none', 'year', 'many']),
  /** Of `many`. */
  records: v.optional(v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(100_000))),
})

export function seedUsage(world: World, seed: v.InferInput<typeof Seed>): number {
  const { target, workspace = null, history, records = 3000 } = seed
  const owner = { userId: world.userId(target), workspace }
  if (history === 'year') return addHistory(world, owner, 3, YEAR_DAYS, Infinity)
  if (history === 'many') return addHistory(world, owner, Math.max(12, records / 200), Infinity, records)
  removeUsage(world, owner)
  return 0
}

export const sampleUsageRoutes = (world: World): Routes => ({
  'POST /_local/usage': ({ body }) => {
    const { success, output } = v.safeParse(Seed, body)
    return success ? { data: { added: seedUsage(world, output) } } : invalid('Name a target and a history')
  },
})
