/** Made-up libraries for developers and tests. */
import * as v from 'valibot'
import type { Routes } from '../http'
import type { TaskOwner } from '../live/task'
import { bookUsage } from '../usage/ledger'
import type { World } from '../world'
import { invalid } from './access'
import { saveProfile } from './edits'
import { addFolder } from './folders'
import { grantRecord } from './grants'
import { samplesOf, type Sample } from './meetings'
import { changeRecord } from './record'
import { removeRecordsOf } from './removal'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
/**
 * Ties a sample's length to its sentences: 12 of them last 108 seconds.
 */
const SENTENCE_SECONDS = 9

/**
 * The folder is a position in `FOLDERS`, not the id that the folder gets when it is added.
 */
type Plan = Partial<Sample> & { folder?: number; starred?: boolean }

const PRESENTATION = { scenarioCode: 'speech_share', modeCode: 'multi_target', targets: ['zh', 'de'] }
const SPEAKERS = { 1: 'Hannah', 2: '林静', 3: 'Omar' }
/**
 * The plans refer to these by position, so a new one belongs at the end.
 */
const FOLDERS = [
  { name: 'Rotterdam site', icon: 'folder-outline|#181818' },
  { name: 'Supplier calls', icon: 'currency-usd|#10A957' },
  { name: 'Weekly stand-up', icon: 'presentation-play|#8B5CF6' },
]
/** The newest first. */
const DOZEN: Plan[] = [
  { topic: 'Budget review, second half', sentenceCount: 24 },
  { topic: 'Installation planning', folder: 0, starred: true, sentenceCount: 40 },
  { ...PRESENTATION },
  { topic: 'Interview with the harbour master', starred: true, targets: ['de'] },
  { topic: 'Crane and access roads', folder: 0 },
  { modeCode: 'one_way', sourceLang: 'ja', targets: ['en'], diarizationEnabled: false },
  { topic: 'Training for the new control panel', targets: ['ja'], sentenceCount: 60 },
  { scenarioCode: 'call_link', targets: ['es'] },
  { topic: 'Power supply: price and delivery', folder: 1 },
  { topic: 'Safety briefing for visitors', modeCode: 'one_way', targets: ['ar'] },
  { modeCode: 'multi_target', targets: ['zh', 'ja', 'fr'] },
  { topic: 'Stand-up, week 49', folder: 2, sentenceCount: 8 },
]
/**
 * These are added for a presenter's account; the user reaches them through grants.
 */
const SHARED: Plan[] = [
  { ...PRESENTATION, topic: 'Port logistics summit: keynote' },
  { ...PRESENTATION, topic: 'Customs rules from January' },
]

/**
 * Fills in a plan to a whole meeting that has already ended, stores it and books its length as
 * usage. The plan is spread last, so each field it names replaces the default.
 */
export function addSample(world: World, owner: TaskOwner, position: number, plan: Partial<Sample>): Sample {
  const { sentenceCount = 12 } = plan
  const seconds = sentenceCount * SENTENCE_SECONDS
  // Position 0 ended 24 hours and 47 minutes ago, position 1 twice as long ago. A higher position
  // is thus an older meeting, although its id is higher.
  const endedAt = Date.now() - (position + 1) * (DAY_MS + 47 * MINUTE_MS)
  const sample = {
    id: world.nextTaskId,
    owner,
    startedAt: endedAt - seconds * 1000,
    endedAt,
    seconds,
    modeCode: 'pair',
    sourceLang: 'en',
    targets: ['zh'],
    diarizationEnabled: true,
    topic: '',
    sentenceCount,
    ...plan,
  }
  // Moves on before the next sample is made, or that one would take the same id and replace this
  // one in the map.
  world.nextTaskId += 1
  samplesOf(world).set(sample.id, sample)
  bookUsage(world, sample, sample.seconds)
  return sample
}

/**
 * Folders come first because the records need their ids. The shared presentations follow, so the
 * user's own ids form one unbroken run after them.
 */
function addDozen(world: World, owner: TaskOwner): number[] {
  const folders = FOLDERS.map((fields) => addFolder(world, owner, fields))
  const presenter = { userId: world.userId('presenter@example.com'), workspace: null }
  for (const [position, plan] of SHARED.entries()) {
    grantRecord(world, addSample(world, presenter, position, plan).id, owner.userId, 'zh')
  }
  return DOZEN.map(({ folder, starred, ...plan }, position) => {
    const { id, endedAt } = addSample(world, owner, position, plan)
    // Compared with undefined because 0 is a valid position, that of the first folder.
    const folderId = folder === undefined ? null : folders[folder]!.id
    // The end of the meeting is passed as the update time; otherwise `changeRecord` would mark the
    // record as changed just now.
    changeRecord(world, id, { starred, folderId, updatedAt: endedAt })
    // Records without a topic get no speaker names, which leaves both kinds in the library.
    if (plan.topic) {
      for (const [speakerId, alias] of Object.entries(SPEAKERS)) saveProfile(world, id, { speakerId, alias })
    }
    return id
  })
}

/**
 * A whole number from 1 to the given limit, which may be left out.
 */
const count = (most: number) => v.optional(v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(most)))
const Seed = v.object({
  /** The e-mail address or phone number that the user signs in with. */
  target: v.string(),
  workspace: v.optional(v.nullable(v.string()), null),
  /** `none` empties the user's library; the others add to it. */
  library: v.picklist(['none', 'dozen', 'many', 'long']),
  /** Of `many`. */
  records: count(100_000),
  /** Of `long`. */
  paragraphs: count(9999),
})
/**
 * The input side of the schema, so code that calls `seedRecords` directly may leave out the
 * workspace. That is why the function sets defaults of its own.
 */
export type Seed = v.InferInput<typeof Seed>

/** Answers with the ids of the new records, the newest first. */
export function seedRecords(world: World, seed: Seed): number[] {
  const { target, workspace = null, library, records = 3000, paragraphs = 5000 } = seed
  const owner = { userId: world.userId(target), workspace }
  switch (library) {
    case 'none':
      // Only the user is passed on, so this empties all of the user's workspaces, whichever one
      // the seed names.
      removeRecordsOf(world, owner.userId)
      return []
    case 'dozen':
      return addDozen(world, owner)
    case 'long':
      return [addSample(world, owner, 0, { topic: 'All-day workshop', sentenceCount: paragraphs }).id]
    case 'many':
      // Position 0 is the newest and gets the highest number: 3000 records run from `Site meeting
      // 3000` down to `Site meeting 1`.
      return Array.from(
        { length: records },
        (_, position) =>
          addSample(world, owner, position, { topic: `Site meeting ${records - position}` }).id,
      )
  }
}

export const sampleRecordRoutes = (world: World): Routes => ({
  'POST /_local/records': ({ body }) => {
    // A body that does not fit the schema is refused before anything is added or removed.
    const { success, output } = v.safeParse(Seed, body)
    return success ? { data: { ids: seedRecords(world, output) } } : invalid('Name a target and a library')
  },
})
