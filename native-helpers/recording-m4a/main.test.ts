/*
 * Tests the recording helper from outside: it is built once into a temporary folder, then run as a
 * process of its own, and judged by exit code, output and the files it leaves. All cases share the
 * folder, so a file name used twice would be overwritten.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { buildRecordingHelper } from './build'

// Each case starts several processes, which takes its time on a busy machine.
vi.setConfig({ testTimeout: 90_000 })

const folder = mkdtempSync(join(tmpdir(), 'rovuze-m4a-'))
const SAMPLES = 4877
/**
 * Three full blocks of 1,600 samples and 77 left over, each with a constant level, so that every
 * peak can be foretold.
 */
const pcm = Buffer.from(
  Int16Array.from({ length: SAMPLES }, (_, at) => [-32_768, 64, 65, 9][Math.floor(at / 1600)]!).buffer,
)

let program: string
beforeAll(async () => void (program = await buildRecordingHelper(folder)))
afterAll(() => rmSync(folder, { recursive: true }))

const run = (args: string[], input?: Buffer) => spawnSync(process.execPath, [program, ...args], { input })
/**
 * The program never creates its output file, so a case puts it there first.
 */
function file(name: string, content: Uint8Array | string = ''): string {
  writeFileSync(join(folder, name), content)
  return join(folder, name)
}

it('encodes, knows the peaks and the length again, and notices any damage', () => {
  const [temporary, path] = [file('a.partial.m4a'), file('a.m4a', 'old')]
  expect([run([temporary], pcm), run(['--publish', temporary, path]), run(['--sync', path])]).toMatchObject([
    { status: 0 },
    { status: 0 },
    { status: 0 },
  ])
  // 32,768 gives 255; 64 gives 0.498, rounded to 0; 65 gives 0.506, rounded to 1. The 77 samples
  // of level 9 fill no block and get no peak.
  expect([...run(['--peaks', path]).stdout]).toEqual([255, 0, 1])
  const validate = (path: string, samples = SAMPLES) => run(['--validate', path, String(samples)]).status
  const whole = readFileSync(path)
  const flipped = whole.map((byte, at) => (at === 100 ? byte ^ 1 : byte))
  // Damage or a wrong count ends with 2, but a file that can't be opened with 1.
  expect([
    validate(path),
    validate(path, SAMPLES + 1),
    validate(file('flipped', flipped)),
    validate(file('cut', whole.subarray(0, -1))),
    validate(join(folder, 'absent')),
  ]).toEqual([0, 2, 2, 2, 1])
})

// The preloaded script makes `rename` fail three times, so the fourth try succeeds after pauses of
// 10, 40 and 100 ms. `syncBuiltinESMExports` carries the replacement into the program's named
// import.
it('publishes a file that somebody else reads at first', () => {
  const held = file(
    'held.cjs',
    `const fs = require('node:fs')
    const { rename } = fs.promises
    let refusals = 3
    fs.promises.rename = async (from, to) => {
      if (refusals-- > 0) throw Object.assign(new Error('held'), { code: 'EPERM' })
      return rename(from, to)
    }
    require('node:module').syncBuiltinESMExports()`,
  )
  const [temporary, path] = [file('new', 'new'), file('final', 'old')]
  const { status } = spawnSync(process.execPath, ['--require', held, program, '--publish', temporary, path])
  expect([status, readFileSync(path, 'utf8')]).toEqual([0, 'new'])
})

it('never ends with 0 without a whole file', () => {
  const absent = join(folder, 'absent')
  // In order: an odd number of bytes, no samples, an output that isn't empty, one that doesn't
  // exist, and an unknown option.
  expect([
    run([file('half-a-sample')], pcm.subarray(1)).status,
    run([file('no-sound')], Buffer.alloc(0)).status,
    run([file('taken', 'taken')], pcm).status,
    run([absent], pcm).status,
    run(['--unknown']).status,
  ]).toEqual([1, 1, 1, 1, 1])
  expect(existsSync(absent)).toBe(false)
})

it('leaves the file alone when the shell that started it has ended', () => {
  const path = file('of-the-next-shell')
  // `spawnSync` returns once its process has ended, so this pid can't be the parent of the next
  // run.
  const env = { ...process.env, ROVUZE_SHELL_PID: String(run(['--unknown']).pid) }
  expect(spawnSync(process.execPath, [program, path], { input: pcm, env }).status).toBe(1)
  expect(readFileSync(path)).toHaveLength(0)
})
