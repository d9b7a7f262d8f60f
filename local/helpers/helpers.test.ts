import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { type HelperExit, launchHelper } from '../../src/main/nativeSound/helpers/helperProcess'
import { runHelperCommand } from '../../src/main/nativeSound/helpers/runHelperCommand'

const program = (name: string): string => fileURLToPath(new URL(`programs/${name}`, import.meta.url))
const TAP = program('rovuze-mac-virtual-mic-helper')

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'rovuze-helpers-'))))
afterEach(() => rmSync(folder, { recursive: true }))

/** Runs a program to its end, and tells all that the shell hears of it. */
async function hear(path: string, command: string, env = process.env) {
  const heard: unknown[] = []
  const end = await new Promise<HelperExit | Error>((resolve) => {
    const helper = launchHelper(
      path,
      [command],
      {
        hearRecord(record) {
          heard.push(record.type)
          // The tone has no end of its own, so the first sound ends the program by a signal. Any
          // other record closes the input, which is what the relay waits for before it says
          // `stopped`.
          if (record.type === 'pcm') helper.terminate()
          else helper.closeInput()
        },
        hearUnreadable: (line) => heard.push(line),
        hearError: resolve,
        hearExit: resolve,
      },
      env,
    )
  })
  return { heard, end }
}

it('plays what a program says until it is told to end, as real processes do', async () => {
  const lists = join(folder, 'lists.json')
  // The first record is split over two writes, so the launcher must join the pieces into one line;
  // `noise` is no JSON and arrives as unreadable.
  const steps = [
    { text: '{"type":"re' },
    { text: 'ady"}\nnoise\n', wait: 5 },
    { error: 'no sound device', exit: 4 },
  ]
  writeFileSync(lists, JSON.stringify({ 'rovuze-win-process-loopback-helper.exe start': steps }))
  const [voice, relay, chosen, missing] = await Promise.all([
    hear(program('rovuze-mac-voice-mic-helper'), 'start'),
    hear(program('rovuze-win-virtual-mic-helper.exe'), 'run'),
    hear(program('rovuze-win-process-loopback-helper.exe'), 'start', {
      ...process.env,
      ROVUZE_HELPER_LISTS: lists,
    }),
    hear(join(folder, 'missing'), 'start'),
  ])
  // Only the first two are compared, as more sound may arrive before the signal takes effect.
  expect(voice.heard.slice(0, 2)).toEqual(['ready', 'pcm'])
  expect(voice.end).toMatchObject({ code: null, signal: 'SIGTERM' })
  expect(relay).toEqual({
    heard: ['ready', 'stats', 'stopped'],
    end: { code: 0, signal: null, message: undefined },
  })
  expect(chosen).toEqual({
    heard: ['ready', 'noise'],
    end: { code: 4, signal: null, message: 'no sound device' },
  })
  expect(missing.end).toMatchObject({ code: 'ENOENT' })
})

it('fails with the words of the program', async () => {
  await expect(runHelperCommand(TAP, ['dance'])).rejects.toThrow(/^Unknown command: .* dance$/)
  await expect(runHelperCommand(join(folder, 'missing'), [])).rejects.toThrow('ENOENT')
})
