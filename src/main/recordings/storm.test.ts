/*
 * Puts the recording storage through 250 random steps of recording, pausing, listing and killing,
 * while the disk changes between working and refusing, once for each of eight seeds. Every chunk
 * is filled with its own number, which goes into a map only when append resolves. At the end the
 * disk works again, a fresh storage reads all recordings back, and the numbers found are held
 * against that map. The steps run inside the current program, so that a kill can cut off their
 * file calls.
 */
import { buffer } from 'node:stream/consumers'
import { afterEach, expect, it, vi } from 'vitest'
import { CHECKPOINT_INTERVAL_MS } from './sessions/sessions'
import { createRecordingStorage } from './storage'
import { setFaults, startProgram } from './testing/faults'
import { createFixture, OWNER, SCOPE, sound } from './testing/fixture'

// Vitest lifts the mock above the imports, so the factory has to load the faults itself.
vi.mock('node:fs/promises', async (original) =>
  (await import('./testing/faults')).withFaults(await original()),
)
vi.mock('@shared/util/time', () => ({ sleep: async () => {} }))
afterEach(() => void vi.useRealTimers())

const STEPS = 250
const CHUNK_SAMPLES = 800
const CHUNK_BYTES = 2 * CHUNK_SAMPLES
const TASKS = 3

/**
 * The same seed gives the same draws. The state is kept as an unsigned 32-bit number, so the
 * result lies from 0 up to, but not including, 1.
 */
function seededRandom(seed: number): () => number {
  return () => (seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0) / 2 ** 32
}

/**
 * Upper bounds in rising order, of which the first above the draw wins. A draw of 0.87 passes
 * speak and pause and falls to end, which thus has a chance of 2%. The last must be 1, so that a
 * step is found for each draw.
 */
const CHANCES = [
  ['speak', 0.8],
  ['pause', 0.86],
  ['end', 0.88],
  ['list', 0.98],
  ['kill', 1],
] as const

/** What the disk refuses, for a while. Reading works: without it there is nothing to judge by. */
const WEATHER: Record<string, (call: string, path: string) => string | undefined> = {
  fine: () => undefined,
  held: (call, path) =>
    call === 'rename' || (call === 'open' && path.endsWith('.tmp')) ? 'EPERM' : undefined,
  full: (call) => (call === 'write' || call === 'writeFile' ? 'ENOSPC' : undefined),
  failing: (call) => (call.startsWith('write') || call.endsWith('sync') ? 'EIO' : undefined),
}

it.each(Array.from({ length: 8 }, (_, at) => at + 1))(
  'plays every acknowledged chunk, once and in order, after a storm of failures and kills (%i)',
  async (seed) => {
    // Only the intervals are faked, because kill waits for real turns of setImmediate.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    vi.spyOn(console, 'warn').mockReturnValue()
    const random = seededRandom(Math.imul(seed, 0x9e3779b1))
    const { root, options } = await createFixture()
    /** The task of each chunk. */
    const acknowledged = new Map<number, number>()
    let program = startProgram()
    const start = () => program.run(() => createRecordingStorage(root, options))
    let storage = start()
    let open: { task: number; handle: string } | null = null
    let chunk = 1
    let firstTask = 1

    async function pause(): Promise<void> {
      const { handle } = open ?? {}
      open = null
      if (handle) await storage.sessions.finish(handle, OWNER).catch(() => undefined)
    }
    async function speak(): Promise<void> {
      if (!open) {
        const task = firstTask + Math.floor(random() * TASKS)
        const handle = await storage.sessions.begin(SCOPE, task, OWNER).catch(() => null)
        open = handle ? { task, handle } : null
        if (!open) return
      }
      const { task, handle } = open
      const pcm = sound(CHUNK_SAMPLES, chunk)
      await storage.sessions.append(handle, pcm, OWNER).then(
        () => void acknowledged.set(chunk++, task),
        // As the page does: the chunk that was refused is the first of the next session.
        pause,
      )
    }
    async function kill(): Promise<void> {
      // Nobody hears whether this one was taken.
      const pcm = sound(CHUNK_SAMPLES, chunk++)
      const work = open
        ? storage.sessions.append(open.handle, pcm, OWNER)
        : storage.sessions.begin(SCOPE, 1, OWNER)
      // Not awaited: file calls made after the kill never settle, so this might not either.
      void Promise.allSettled([work, storage.list(SCOPE)])
      // The random number of turns lets the kill strike at different points of the work.
      for (let ticks = random() * 30; ticks > 0; ticks--) await new Promise(setImmediate)
      await program.kill()
      vi.clearAllTimers() // its checkpoints end with it
      open = null
      program = startProgram()
      storage = start()
    }
    /** From now on it may be archived. */
    async function end(): Promise<void> {
      await pause()
      await storage.markTaskEnded(SCOPE, firstTask++).catch(() => undefined)
    }
    const steps = { speak, pause, end, kill, list: () => storage.list(SCOPE).catch(() => undefined) }

    for (let step = 0; step < STEPS; step++) {
      const chance = random()
      // The same draw picks the step below, so a change of weather always comes with a speak,
      // whose bound is 0.8.
      if (chance < 0.05) {
        const kinds = Object.values(WEATHER)
        setFaults(kinds[Math.floor(random() * kinds.length)]!)
      }
      const [what] = CHANCES.find(([, below]) => chance < below)!
      await program.run<Promise<unknown>>(steps[what])
      if (random() < 0.1) vi.advanceTimersByTime(CHECKPOINT_INTERVAL_MS)
    }
    setFaults(WEATHER.fine!)
    await program.run(pause)
    await program.kill()
    program = startProgram()
    storage = start()

    const { rows, invalidIndexCount } = await storage.listWithStatus(SCOPE)
    expect(invalidIndexCount).toBe(0)
    const heard: number[] = []
    for (const { id, taskId } of rows) {
      const { frozen, close } = await storage.openAudio(SCOPE, id)
      const isWav = frozen.mimeType === 'audio/wav'
      // The fake archive holds bare samples, so only a WAV has a header of 44 bytes to skip.
      const bytes = await buffer(frozen.stream(isWav ? 44 : 0)).finally(close)
      const chunks = Array.from({ length: bytes.length / CHUNK_BYTES }, (_, at) =>
        bytes.readInt16LE(at * CHUNK_BYTES),
      )
      // Equal neighbours pass here; an acknowledged chunk heard twice is caught by the comparison
      // across all recordings below.
      expect(chunks).toEqual(chunks.toSorted((a, b) => a - b))
      // The task is forgotten when not one record could be written before a kill.
      if (taskId)
        expect(
          chunks.filter((chunk) => acknowledged.has(chunk) && acknowledged.get(chunk) !== taskId),
        ).toEqual([])
      heard.push(...chunks)
    }
    // What was on its way when the program was killed may be there too.
    expect(heard.filter((chunk) => acknowledged.has(chunk)).toSorted((a, b) => a - b)).toEqual([
      ...acknowledged.keys(),
    ])
    // A storm that let almost nothing through would prove little.
    expect(acknowledged.size).toBeGreaterThan(10)
  },
)
