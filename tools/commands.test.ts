/*
 * Runs the commands as processes of their own, to see their first words, exit codes and response
 * to signals. `runService` starts the local service and hands out promises for what it says and
 * how it ends. Most of the tests meet in one data folder, so what one process leaves there is what
 * the next one finds.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { startService } from '../local/service/server'

const data = mkdtempSync(join(tmpdir(), 'rovuze-commands-'))
afterAll(() => rmSync(data, { recursive: true }))

function runService(port: number) {
  const child = spawn(process.execPath, ['--import', 'tsx', 'tools/service.ts', String(port)], {
    env: { ...process.env, ROVUZE_DATA: data },
  })
  // Listened for from the start, so an early end isn't missed. Ending a process twice just gives
  // the same promise again; the code is null when a signal killed it.
  const exitCode = once(child, 'close').then(([code]) => code as number | null)
  // The first piece of either stream, since a refusal may go to stderr.
  const said = Promise.race([once(child.stdout, 'data'), once(child.stderr, 'data')]).then(String)
  const end = (signal: NodeJS.Signals) => {
    child.kill(signal)
    return exitCode
  }
  onTestFinished(async () => void (await end('SIGTERM')))
  return { said, exitCode, end }
}

const addressIn = (line: string): string => /http:\/\/[\d.]+:\d+/.exec(line)![0]

it('says in one line that a port which was asked for is taken', async () => {
  const other = await startService()
  onTestFinished(() => other.close())
  const { said, exitCode } = runService(other.port)
  expect(await said).toMatch(/^Port \d+ is taken\..*\n$/)
  expect(await exitCode).toBe(1)
})

it('a second start names the first, and a killed one is in nobody’s way', async () => {
  const first = runService(0)
  const address = addressIn(await first.said)
  // Port 0 can't clash, so only the shared data folder can stop this second start.
  const second = runService(0)
  expect(await second.said).toContain(`running already, at ${address}`)
  expect(await second.exitCode).toBe(0)

  // This signal can't be caught, so the process has no chance to tidy up and its claim is left as
  // it was.
  await first.end('SIGKILL')
  expect(await runService(0).said).toMatch(/^Local service: /)
})

// On Windows a signal ends the process at once, without running its handlers.
it.skipIf(process.platform === 'win32')('saves the last change when it is interrupted', async () => {
  const first = runService(0)
  await fetch(`${addressIn(await first.said)}/api/user/loginWithVerifyCode`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ type: 'email', target: 'ada@example.com', code: '000000' }),
  })
  // Waits for the exit, and so for the save, before another service opens the same folder. One
  // user is expected, so no other test may sign in there.
  await first.end('SIGINT')
  const next = await startService(0, { folder: join(data, 'service-alone') })
  onTestFinished(() => next.close())
  expect(next.world.users.size).toBe(1)
})

it.skipIf(process.platform === 'win32')('ends what it has started when npm is told to end', async () => {
  const env = { ...process.env, ROVUZE_DATA: join(data, 'ended') }
  const npm = spawn('npm', ['run', 'service', '--', '0'], { env })
  let said = ''
  // Output may come in pieces, so the address is looked for in all that has been said so far.
  for await (const part of npm.stdout) if (/http:\S+/.test((said += String(part)))) break
  npm.kill()
  // The service is not npm's own process and may end a little later, hence the polling until
  // nobody answers.
  await expect.poll(() => fetch(addressIn(said)).then(String, () => 'gone')).toBe('gone')
})

it('a refused build leaves the last one alone', async () => {
  const left = 'dist/desktop/left-alone'
  mkdirSync('dist/desktop', { recursive: true })
  writeFileSync(left, '')
  onTestFinished(() => rmSync(left, { force: true }))
  const env = { ...process.env, VITE_SERVICE_DOMAIN: '', VITE_WEB_APP_ORIGIN: '' }
  const child = spawn(process.execPath, ['--import', 'tsx', 'tools/build.ts', 'production'], { env })
  const [code] = (await once(child, 'close')) as [number]
  // The file survives only because the build checks its settings before it clears the folder.
  expect([code, existsSync(left)]).toEqual([1, true])
})
