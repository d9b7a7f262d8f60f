/*
 * Runs the checks of the whole project side by side and reports what each one that failed has to
 * say. Every check comes down to null when it passes, or to one text with its title and problems.
 * The external tools are started first, so they work on while the synchronous checks hold this
 * process.
 */
import { spawn } from 'node:child_process'
import { checkTexts } from './firstScreenTexts'
import { checkOldBrowsers } from './oldBrowsers'
import { checkRooms } from './rooms'

const bin = (name: string): string => `node_modules/.bin/${name}${process.platform === 'win32' ? '.cmd' : ''}`

/**
 * Resolves on failure too, so that one failing tool doesn't hide the others. A tool ended by a
 * signal has the code null and counts as failed. `close` comes after both streams have ended, so
 * the output is complete.
 */
function run(title: string, command: string, args: string[]): Promise<string | null> {
  return new Promise((resolve) => {
    const child = spawn(bin(command), args, { stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    child.stdout.on('data', (data) => (output += data))
    child.stderr.on('data', (data) => (output += data))
    child.on('close', (code) => resolve(code === 0 ? null : `${title}:\n${output}`))
  })
}

const listed = (title: string, problems: string[]): string | null =>
  problems.length ? `${title}:\n${problems.join('\n')}` : null

const failures = (
  await Promise.all([
    run('types', 'vue-tsc', ['--noEmit']),
    run('lint', 'oxlint', ['--deny-warnings', '.']),
    run('format', 'oxfmt', ['--check', '.']),
    listed('rooms', checkRooms()),
    listed('old browsers', checkOldBrowsers()),
    checkTexts().then((problems) => listed('texts', problems)),
  ])
).filter((failure) => failure !== null)

for (const failure of failures) console.error(`${failure}\n`)
console.log(
  failures.length ? `${failures.length} checks failed` : 'types, lint, format, rooms and texts are in order',
)
process.exitCode = failures.length ? 1 : 0
