/*
 * Drives the helper wrapper with small Node scripts in place of the encoder, so exit codes, pipes
 * and kills come from real processes. Scripts land in subfolders of one temporary folder, which
 * goes after the last test. The shared signal is never aborted; the abort case brings its own.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { startProgram, type StartProgram } from '../../programs/runningProgram'
import { createRecordingHelper } from './helper'

const folder = mkdtempSync(join(tmpdir(), 'rovuze-helper-'))
afterAll(() => rmSync(folder, { recursive: true }))
const { signal } = new AbortController()

/**
 * The script's path becomes Node's first argument, so the script needs no execute permission of
 * its own.
 */
const startScript: StartProgram = (path, args, signal) =>
  startProgram(process.execPath, [path, ...args], signal)

function helperOf(script: string) {
  // The .mjs ending makes Node accept the `import` in the talkative script.
  const path = join(mkdtempSync(join(folder, 'one-')), 'recording-m4a.mjs')
  writeFileSync(path, script)
  return createRecordingHelper(() => path, startScript)
}

/**
 * With Infinity the source never ends by itself, so only the program's end or an abort can stop
 * the feeding.
 */
async function* samples(pieces: number, failure?: Error): AsyncGenerator<Uint8Array> {
  for (let count = 0; count < pieces; count++) yield new Uint8Array(65_536)
  if (failure) throw failure
}

const READS_ALL = 'process.stdin.resume()'

// A broken pipe gives the general message, while the source's own error, 'cut', comes through
// unchanged.
it.each([
  ['ends with an error', `${READS_ALL}; process.exitCode = 1`, samples(1), 'Recording export failed'],
  ['ends with 0 before it has all', 'process.exit(0)', samples(Infinity), 'Recording export failed'],
  ['is given sound that breaks off', READS_ALL, samples(9, new Error('cut')), 'cut'],
])('does not take a transcode for done when the program %s', async (_what, script, source, message) => {
  await expect(helperOf(script).transcode(source, 'out', signal)).rejects.toThrow(message)
})

it('transcodes with a program that talks more than a pipe can hold', async () => {
  // That is 9 × 65,536 = 589,824 bytes before any input is read, so the output must be drained
  // during the feeding.
  const talks =
    "import { writeSync } from 'node:fs'; for (let n = 0; n < 9; n++) writeSync(1, ' '.repeat(65536))"
  await helperOf(`${talks}; ${READS_ALL}`).transcode(samples(1), 'out', signal)
})

it('ends the program on an abort, and fails when it cannot start', async () => {
  const stalled = helperOf('setInterval(() => {}, 1000)')
  await expect(stalled.transcode(samples(Infinity), 'out', AbortSignal.timeout(50))).rejects.toThrow(
    'aborted',
  )
  const absent = createRecordingHelper(() => join(folder, 'absent'), startProgram)
  await expect(absent.transcode(samples(99), 'out', signal)).rejects.toThrow('ENOENT')
  await expect(createRecordingHelper(() => null, startProgram).sync('out')).rejects.toThrow(
    'Recording helper unavailable',
  )
})

it('takes only the exit code 2 for a file that is invalid', async () => {
  // Exit code 2 is an answer about the file; any other failure must reject, or a broken helper
  // would pass for a bad file.
  expect(await helperOf('process.exit(2)').validate('a', 1, signal)).toBe(false)
  await expect(helperOf('process.exit(1)').validate('a', 1, signal)).rejects.toThrow('(1)')
})
