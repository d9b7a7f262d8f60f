/*
 * Runs the source checks and Vitest side by side, and ends with the higher of their exit codes.
 * Words on the command line go to Vitest and leave the checks out.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { needBrowser, needSafari } from './machine'

/** Everything that guards the project: the checks of the sources beside all tests. */
const chosen = process.argv.slice(2)
needBrowser()
if (!chosen.length || chosen.some((word) => word.includes('safari'))) needSafari()

const folder = mkdtempSync(join(tmpdir(), 'rovuze-test-'))
const retriedList = join(folder, 'retried.txt')
writeFileSync(retriedList, '')
// Must be set before the first spawn, because a child gets its copy of the environment when it
// starts.
process.env.ROVUZE_RETRIED_TESTS = retriedList
const REPORTERS = ['--reporter=default', '--reporter=./tools/retriedTests.ts']

const run = (args: string[]): Promise<number> =>
  new Promise((resolve) => {
    // A child ended by a signal has no code, and counts as failed.
    spawn(process.execPath, args, { stdio: 'inherit' }).on('close', (code) => resolve(code ?? 1))
  })

const checks = chosen.length ? 0 : run(['--import', 'tsx', 'tools/check.ts'])
const tests = run(['node_modules/vitest/vitest.mjs', 'run', ...REPORTERS, ...chosen])
process.exitCode = Math.max(await checks, await tests)

const retried = readFileSync(retriedList, 'utf8')
rmSync(folder, { recursive: true })
if (retried) console.warn(`Passed only on a retry:\n${retried}`)
