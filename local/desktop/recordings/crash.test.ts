/*
 * Kills a recording program at chosen moments of its life, then opens the storage it left behind
 * and checks that no acknowledged sound is lost. One run without a kill gives a timetable; each
 * step's test draws its delays from it, runs the program in a fresh root and passes that root to
 * `expectSound`. Two more tests use a tiny disk, and are skipped where it can't be mounted.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { buildStorageProgram } from './build'
import { openStorage, SCOPE, soundAt } from './openStorage'

// Processes and their flushes take their time on a busy machine.
vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 })

const folder = mkdtempSync(join(tmpdir(), 'rovuze-crash-'))
const STEPS = ['recording', 'finishing', 'archiving', 'committing', 'deleting']
const KILLS_A_STEP = 4
/**
 * Twenty chunks of 16,000 bytes make a whole recording of 320,000 bytes.
 */
const CHUNKS = '20'

let program: string
/** When each step began in a run that was not killed. */
let timetable: Map<string, number>

/** Runs the program; at the step, if one is given, it is killed after the delay. */
async function run(root: string, step?: string, delayMs = 0): Promise<Map<string, number>> {
  const child = spawn(process.execPath, [program, root, '7', CHUNKS], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const said = new Map<string, number>()
  createInterface(child.stdout).on('line', (line) => {
    said.set(line, performance.now())
    if (line === step) setTimeout(() => child.kill('SIGKILL'), delayMs)
  })
  // `close` comes after the output has ended too, while `exit` could come with lines still in the
  // pipe.
  await once(child, 'close')
  return said
}

/**
 * Step names turn into NaN and are dropped, so `recording`, `16000`, `32000`, `finishing` gives
 * 32000. The leading 0 is the answer when no length was said.
 */
const acknowledgedIn = (lines: string[]): number => Math.max(0, ...lines.map(Number).filter(Boolean))

/**
 * The seed is the state, kept to 32 unsigned bits, so results lie from 0 up to but not including
 * 1, and a seed repeats its sequence.
 */
function seededRandom(seed: number): () => number {
  return () => (seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0) / 2 ** 32
}

/** The library loads, and holds all that was acknowledged: as the very samples, or as an M4A made of them. */
async function expectSound(root: string, acknowledged: number, mayBeDeleted = false): Promise<void> {
  const storage = openStorage(root, folder)
  const { rows, invalidIndexCount } = await storage.listWithStatus(SCOPE)
  const directory = await storage.folder(SCOPE)
  const [row] = rows
  if (!row && acknowledged === 0) return
  expect(invalidIndexCount).toBe(0)
  // Once deletion has begun the row may be gone, but then its sound files must be gone as well.
  if (!row && mayBeDeleted) return expect(readdirSync(directory)).toEqual(['preferences.json'])
  // More than was acknowledged is fine: a chunk can be stored just before the kill, with its
  // length still unsaid.
  expect(row?.bytes).toBeGreaterThanOrEqual(acknowledged)

  const { frozen, close } = await storage.openAudio(SCOPE, row!.id)
  const file = await buffer(frozen.stream()).finally(close)
  // The samples follow a 44-byte header. They are compared with noise made anew from position 0.
  if (frozen.mimeType === 'audio/wav') expect(file.subarray(44).equals(soundAt(0, row!.bytes))).toBe(true)
  expect(await storage.peaks(SCOPE, row!.id)).toHaveLength(Math.floor(row!.bytes / 3200))

  await storage.markTaskEnded(SCOPE, 7)
  await vi.waitFor(() => expect(readdirSync(directory)).not.toContain(`${row!.id}.wav`), 60_000)
  // Samples take two bytes each, so 320,000 bytes are checked as 160,000 samples.
  const validate = ['--validate', join(directory, `${row!.id}.m4a`), String(row!.bytes / 2)]
  expect(spawnSync(process.execPath, [join(folder, 'recording-m4a.mjs'), ...validate]).status).toBe(0)
}

beforeAll(async () => {
  program = await buildStorageProgram(new URL('crashingProgram.ts', import.meta.url), folder)
  timetable = await run(join(folder, 'whole'))
  expect([...timetable.keys()]).toContain('done')
})
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

it.concurrent.each(STEPS)(
  'loses nothing when it is killed while %s',
  { timeout: KILLS_A_STEP * 60_000 },
  async (step) => {
    const place = STEPS.indexOf(step)
    const random = seededRandom(Math.imul(place + 1, 0x9e3779b1))
    // A step lasts until the next one begins, and `deleting` until `done`. The random share of
    // that time is the delay before the kill.
    const lengthMs = timetable.get(STEPS[place + 1] ?? 'done')! - timetable.get(step)!
    for (let kill = 0; kill < KILLS_A_STEP; kill++) {
      const root = join(folder, `${step}-${kill}`)
      const said = await run(root, step, random() * lengthMs)
      await expectSound(root, acknowledgedIn([...said.keys()]), said.has('deleting'))
    }
  },
)

/** A small disk that only this command sees. */
function onSmallDisk(kilobytes: number, script: string) {
  const disk = join(folder, 'disk')
  mkdirSync(disk, { recursive: true })
  const env = { ...process.env, DISK: disk, FOLDER: folder, NODE: process.execPath }
  // The mount lives in the command's own namespace and goes with it, so whatever a test wants to
  // keep must be copied out within the same script.
  const command = `mount -t tmpfs -o size=${kilobytes}k tmpfs "$DISK" && ${script}`
  return spawnSync('unshare', ['-rm', 'sh', '-c', command], {
    env,
    encoding: 'utf8',
    input: soundAt(0, 320_000),
  })
}
const hasSmallDisk = onSmallDisk(4, 'true').status === 0

it.runIf(hasSmallDisk)('keeps what it has acknowledged when the disk runs full', async () => {
  const { stdout } = onSmallDisk(
    256,
    '"$NODE" "$FOLDER/program.mjs" "$DISK/r" 7 100; cp -r "$DISK/r" "$FOLDER/full"',
  )
  expect(stdout).toMatch(/refused: .*ENOSPC/)
  const acknowledged = acknowledgedIn(stdout.split('\n'))
  // The disk holds 262,144 bytes and the program offers 1,600,000, so it must be refused, yet only
  // after most of the space is used.
  expect(acknowledged).toBeGreaterThan(200_000)
  await expectSound(join(folder, 'full'), acknowledged)
})

it.runIf(hasSmallDisk)('has a transcoder that fails on a full disk', () => {
  const { status, stderr } = onSmallDisk(16, ': > "$DISK/a" && "$NODE" "$FOLDER/recording-m4a.mjs" "$DISK/a"')
  expect([status, stderr]).toEqual([1, expect.stringContaining('ENOSPC')])
})
