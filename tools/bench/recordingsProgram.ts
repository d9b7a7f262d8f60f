/** Measures the recording storage in the given folder, and prints the figures. */
import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { open, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import {
  openStorage,
  OWNER,
  RecordingPlaybackGrants,
  SCOPE,
  soundAt,
} from '../../local/desktop/recordings/openStorage'
import type { Figure } from './figure'

/**
 * Odd, so that the median is a measured value and not one of two neighbours.
 */
const ROUNDS = 7
const RECORDINGS = 2000
/** Half a second, as the client sends it. */
const CHUNK = soundAt(0, 16_000)
/**
 * 7,200 halves of a second are 3,600 seconds.
 */
const HOUR_CHUNKS = 7200

const folder = process.argv[2]!
type Storage = ReturnType<typeof openStorage>

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** The medians of both, measured in turns. */
async function inTurns(
  ours: (round: number) => Promise<unknown>,
  rival: (round: number) => Promise<unknown>,
) {
  // Ours and the rival alternate within a round, so a disk or processor that grows slower during
  // the bench weighs on both. The round is passed on so that each can write to a fresh place.
  const times = { ours: [] as number[], rival: [] as number[] }
  for (let round = 1; round <= ROUNDS; round++) {
    times.ours.push(await timed(() => ours(round)))
    times.rival.push(await timed(() => rival(round)))
  }
  // For seven values, 7 >> 1 = 3 is the fourth of the sorted ones, with three on either side.
  const median = (values: number[]): number => values.toSorted((a, b) => a - b)[ROUNDS >> 1]!
  return { ours: median(times.ours), rival: median(times.rival) }
}

/**
 * Saving is switched on before the session begins, and finish comes after the last append. Each
 * chunk is awaited before the next, so they arrive in order and none pile up in memory.
 */
async function record(storage: Storage, taskId: number, chunks: number): Promise<void> {
  await storage.setAutoSave(SCOPE, true)
  const handle = await storage.sessions.begin(SCOPE, taskId, OWNER)
  for (let count = 0; count < chunks; count++) await storage.sessions.append(handle, CHUNK, OWNER)
  await storage.sessions.finish(handle, OWNER)
}

async function measureAppending(): Promise<Figure> {
  const storage = openStorage(join(folder, 'appending'))
  // The plainest way to the same result: the same chunks, awaited one by one, into a bare file.
  async function writePlainly(round: number): Promise<void> {
    const file = await open(join(folder, `plain-${round}`), 'w')
    const stream = file.createWriteStream()
    // 7,200 / 4 = 1,800 chunks, or 900 seconds, which are the 15 minutes of the label.
    for (let count = 0; count < HOUR_CHUNKS / 4; count++)
      await new Promise((done) => stream.write(CHUNK, done))
    await file.sync()
    stream.end()
    // A session also flushes its decision once and its record three times.
    for (let count = 0; count < 4; count++) writeFileSync(join(folder, 'plain.json'), '{}', { flush: true })
  }
  // The round serves as the task's id, so each round records a task of its own.
  const times = await inTurns((round) => record(storage, round, HOUR_CHUNKS / 4), writePlainly)
  return { what: 'Recordings: appending 15 minutes', unit: 'ms', ...times, aim: { ratio: 1.5 } }
}

async function measureOpening(): Promise<Figure> {
  const root = join(folder, 'opening')
  const first = openStorage(root)
  await record(first, 1, 1)
  const directory = await first.folder(SCOPE)
  const model = (await first.list(SCOPE))[0]!.id
  // Starts at 1 because the model itself is the first of the 2,000. The others are copies of its
  // files under new ids, which is far quicker than recording them.
  for (let count = 1; count < RECORDINGS; count++) {
    const id = randomUUID()
    for (const ending of ['.json', '.peaks', '.wav']) {
      // Latin-1 turns each byte into one character and back, so the sound survives being handled
      // as text while the id inside is replaced.
      const text = readFileSync(join(directory, model + ending), 'latin1').slice(0, 1000)
      writeFileSync(join(directory, id + ending), text.replaceAll(model, id), 'latin1')
    }
  }
  async function list(): Promise<void> {
    // Opens a new storage in every round, so nothing an earlier one kept in memory can help. The
    // count makes sure that a quick answer is also a complete one.
    if ((await openStorage(root).list(SCOPE)).length !== RECORDINGS) throw new Error('Recordings are missing')
  }
  async function readPlainly(): Promise<void> {
    const names = (await readdir(directory)).filter((name) => name.endsWith('.json'))
    const reader = async (): Promise<void> => {
      // Eight readers share one list of names. Nothing is awaited between the check of the length
      // and the pop, so no name is taken twice or missed.
      while (names.length) JSON.parse(await readFile(join(directory, names.pop()!), 'utf8'))
    }
    await Promise.all(Array.from({ length: 8 }, reader))
  }
  const times = await inTurns(list, readPlainly)
  return { what: 'Recordings: opening and listing 2,000', unit: 'ms', ...times, aim: { ratio: 1.5 } }
}

/** How much more memory is held at the worst moment of the work than before it. */
async function growthDuring(what: string, work: () => Promise<unknown>): Promise<Figure> {
  const held = (): number => {
    // The second collection frees the buffers that the first has found.
    gc!()
    gc!()
    // Buffers keep their bytes outside the heap, so heapUsed alone would miss the sound itself.
    const { heapUsed, arrayBuffers } = process.memoryUsage()
    return (heapUsed + arrayBuffers) / 1e6
  }
  const before = held()
  let most = before
  // Samples ten times a second at best; a shorter peak between two samples goes unseen. The last
  // call of held below also catches what remains once the work is over.
  const timer = setInterval(() => (most = Math.max(most, held())), 100)
  await work()
  clearInterval(timer)
  const ours = Math.max(most, held()) - before
  return { what: `Recordings: memory while ${what} an hour (115 MB)`, unit: 'MB', ours, aim: { amount: 4 } }
}

/**
 * The three steps build on each other: playing and archiving use the recording that the first one
 * made.
 */
async function measureAnHour(): Promise<Figure[]> {
  const storage = openStorage(join(folder, 'hour'))
  const figures = [await growthDuring('recording', () => record(storage, 1, HOUR_CHUNKS))]
  const { id } = (await storage.list(SCOPE))[0]!
  const grants = new RecordingPlaybackGrants(storage)
  const request = new Request(await grants.authorize(SCOPE, id, OWNER))
  // The sink throws every chunk away, so what grows is what the playing side holds back.
  figures.push(await growthDuring('playing', () => grants.handle(request).body!.pipeTo(new WritableStream())))
  await grants.revoke()

  const wav = await storage.reveal(SCOPE, id)
  async function archive(): Promise<void> {
    // The 1 is the task id that the recording above was given.
    await storage.markTaskEnded(SCOPE, 1)
    await (await storage.openExport(SCOPE, id, new AbortController().signal)).close()
    // The disappearance of the WAV file is taken as the sign that archiving is done.
    while (existsSync(wav)) await sleep(10)
  }
  // The time covers the memory samples too, with their forced collections, so it is rather too
  // long than too short. The aim of 3600 / 30 = 120 seconds means thirty times faster than the
  // talk.
  const ms = await timed(async () => figures.push(await growthDuring('archiving', archive)))
  return [
    ...figures,
    { what: 'Recordings: archiving an hour', unit: 's', ours: ms / 1000, aim: { amount: 3600 / 30 } },
  ]
}

// The parts run one after another, in the order written, and print once at the end: the parent
// process parses the whole output as a single JSON text, so nothing else may be written there.
console.log(JSON.stringify([await measureAppending(), await measureOpening(), ...(await measureAnHour())]))
