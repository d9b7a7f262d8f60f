#!/usr/bin/env node
// Every command begins here: installs what the checkout lacks, then runs tools/<command>.ts.
// Plain JavaScript on purpose, since it runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
process.chdir(root)
const [command, ...rest] = process.argv.slice(2)
const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'

function run(program, args) {
  const { status, error } = spawnSync(program, args, {
    stdio: 'inherit',
    // Windows runs a .cmd file only through its shell, which would split any other path at its blanks.
    shell: program.endsWith('.cmd'),
  })
  if (error) throw error
  return status ?? 1
}

const stamp = join('node_modules', '.rovuze-installed')
const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
const installed = existsSync(stamp) ? readFileSync(stamp, 'utf8') : ''
if (installed !== wanted) {
  console.log('Installing packages…')
  const status = run(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
  if (status !== 0) process.exit(status)
  mkdirSync(dirname(stamp), { recursive: true })
  writeFileSync(stamp, wanted)
}

const child = spawn(process.execPath, ['--import', 'tsx', join('tools', `${command}.ts`), ...rest], {
  stdio: 'inherit',
})
// A terminal sends these to the command as well, which decides when it ends.
for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
process.on('SIGTERM', () => child.kill())
// npm hands a signal to its shell only, which ends without a word to us.
const npmShell = process.ppid
setInterval(() => process.ppid === npmShell || child.kill(), 500)
child.on('exit', (status) => process.exit(status ?? 1))
