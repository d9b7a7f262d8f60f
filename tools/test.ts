import { spawn } from 'node:child_process'
import { needBrowser, needHiddenScreen } from './machine'

/** Everything that guards the project: the checks of the sources beside all tests. */
needBrowser()
needHiddenScreen()

const run = (args: string[]): Promise<number> =>
  new Promise((resolve) => {
    spawn(process.execPath, args, { stdio: 'inherit' }).on('close', (code) => resolve(code ?? 1))
  })

const chosen = process.argv.slice(2)
const checks = chosen.length ? Promise.resolve(0) : run(['--import', 'tsx', 'tools/check.ts'])
const tests = run(['node_modules/vitest/vitest.mjs', 'run', ...chosen])
process.exitCode = Math.max(await checks, await tests)
