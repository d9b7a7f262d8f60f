/** A past for a sample organisation: its people's tasks on every working day since they joined. */
import { samplesOf } from '../../records/meetings'
import { bookUsage } from '../../usage/ledger'
import type { World } from '../../world'
import type { Member, Organisation } from '../model'

const MINUTE_MS = 60_000
const DAY_MS = 86_400_000
const FIRST_HOUR = 8
const WORKING_MINUTES = 9 * 60
const PAUSED_FOR_DAYS = 40
/** Tasks on a working day, member by member: a few outgrow their seat, and some hardly use it. */
const HABITS = [1, 1.7, 3.1, 2.3, 0.2, 1.4, 0.9, 0.8, 2.5, 0.6, 0.1, 1.1, 1.2, 0.4, 1.5, 0.5]
const KINDS = [
  { topic: 'Stand-up', minutes: 15, modeCode: 'pair', targets: ['zh'] },
  { topic: 'Supplier call', minutes: 35, modeCode: 'pair', targets: ['de'] },
  { topic: 'Installation planning', minutes: 55, modeCode: 'pair', targets: ['ja'] },
  { topic: 'Training', minutes: 80, modeCode: 'one_way', targets: ['en'] },
  { topic: 'Quarterly review', minutes: 45, modeCode: 'multi_target', targets: ['zh', 'ja'] },
  { topic: '', minutes: 12, modeCode: 'pair', targets: ['es'], scenarioCode: 'call_link' },
]
const SENTENCE_COUNT = 12
const DELETED_SHARE = 0.06

/** From 0 to 1, and the same at every run. */
function createChance(seed: number): () => number {
  let state = (seed * 7919) % 2_147_483_647
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647
}

function bookMember(world: World, { accountId, userId, joinedAt, seat }: Member, habit: number): void {
  const chance = createChance(accountId)
  const owner = { userId, workspace: String(accountId) }
  const until = Date.now() - (seat?.isPaused ? PAUSED_FOR_DAYS * DAY_MS : 0)
  // Far above the numbers of real tasks.
  let id = accountId * 10_000
  const day = new Date(joinedAt)
  for (day.setHours(FIRST_HOUR, 0, 0, 0); day.getTime() < until; day.setDate(day.getDate() + 1)) {
    const expected = day.getDay() % 6 === 0 ? habit / 12 : habit
    for (let count = Math.floor(expected * (0.5 + chance()) + chance()); count > 0; count -= 1) {
      const { minutes, ...kind } = KINDS[Math.floor(chance() * KINDS.length)]!
      const seconds = Math.round(minutes * 60 * (0.5 + chance()))
      const startedAt = day.getTime() + Math.floor(chance() * WORKING_MINUTES) * MINUTE_MS
      if (startedAt < joinedAt || startedAt + seconds * 1000 > until) continue
      const meeting = { ...kind, id: ++id, owner, startedAt }
      bookUsage(world, meeting, seconds)
      if (chance() < DELETED_SHARE) continue
      samplesOf(world).set(id, {
        ...meeting,
        seconds,
        endedAt: startedAt + seconds * 1000,
        sourceLang: 'en',
        sentenceCount: SENTENCE_COUNT,
        diarizationEnabled: true,
      })
    }
  }
}

/** One without any seat has not begun yet. */
export function bookSampleUsage(world: World, { members }: Organisation): void {
  if (members.every(({ seat }) => !seat)) return
  members.forEach((member, index) => bookMember(world, member, HABITS[index % HABITS.length]!))
}
