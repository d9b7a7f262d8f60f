import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, it, onTestFinished } from 'vitest'

/** Both sides. The script is busy for a while, and has taken over `process.exit`, as the shell's own does. */
const PROGRAM = `
import { utilityProcess } from './utilityProcess'
const { parentPort } = process
if (parentPort) {
  process.exit = () => undefined
  parentPort.on('message', () => undefined)
  parentPort.postMessage('busy')
  setTimeout(() => console.log('done'), 5000)
} else utilityProcess.fork(process.argv[1]).on('message', () => process.exit())
`

it('ends with the process that has started it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'rovuze-utility-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const outfile = join(folder, 'program.mjs')
  const stdin = { contents: PROGRAM, resolveDir: import.meta.dirname }
  await build({ stdin, outfile, bundle: true, platform: 'node', format: 'esm' })
  const parent = spawn(process.execPath, [outfile], { stdio: ['ignore', 'pipe', 'inherit'] })
  let output = ''
  parent.stdout.on('data', (data) => (output += String(data)))
  // Both have the same output, which closes with the last of them.
  await once(parent, 'close')
  expect([parent.exitCode, output]).toEqual([0, ''])
})
