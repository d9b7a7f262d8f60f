import type { BrowserWindow } from 'electron'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createNativeCapture } from './capture'
import { launched, turn } from './testing/fakeHelpers'

vi.mock('node:child_process', () => import('./testing/fakeHelpers'))

const READY = { type: 'ready', sampleRate: 48_000, mode: 'ohne uns – 除外' }
const STARTED = { sampleRate: 48_000, mode: READY.mode }
const CHUNK = { sampleRate: 48_000, channels: 1, frames: 2, sequence: 7, pcmBase64: 'AAECAw==' }

const capture = (
  secondStart: 'joins' | 'replaces',
  findProgram: () => string | Promise<string> = () => '/x',
) =>
  createNativeCapture({
    name: 'Helper',
    tag: '[test]',
    findProgram,
    args: ['start'],
    pcmChannel: 'PCM',
    stoppedChannel: 'STOPPED',
    secondStart,
    readStart: ({ sampleRate, mode }) => ({ sampleRate, mode }),
    describeUnreadable: (line) => [line],
  })

function openWindow() {
  const heard: unknown[] = []
  const state = { isClosed: false }
  const window = {
    isDestroyed: () => state.isClosed,
    webContents: {
      isDestroyed: () => state.isClosed,
      send: (channel: string, payload: unknown) => heard.push([channel, payload]),
    },
  } as unknown as BrowserWindow
  return { window, heard, close: () => (state.isClosed = true) }
}

beforeEach(() => {
  launched.length = 0
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('reads records however their bytes are cut, and tells the window of the start alone', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { start } = capture('joins')
  const [first, second] = [openWindow(), openWindow()]
  const started = start(first.window)
  await turn()
  const [helper] = launched
  // The last record has no end yet.
  const lines = [
    'no record',
    'null',
    JSON.stringify(READY),
    '',
    JSON.stringify({ type: 'pcm', ...CHUNK, x: 1 }),
  ]
  for (const byte of Buffer.from(`${lines.join('\r\n')}\n{"type":"pcm"`)) {
    helper!.stdout.write(Buffer.from([byte]))
  }
  expect(await started).toEqual(STARTED)
  expect(await start(second.window)).toEqual(STARTED)
  await turn()
  expect([first.heard, second.heard]).toEqual([[['PCM', CHUNK]], []])
  expect(warn.mock.calls.map(([, line]) => line)).toEqual(['no record', 'null'])

  first.close()
  await helper!.write({ type: 'pcm', ...CHUNK })
  await helper!.exit(0)
  expect(first.heard).toHaveLength(1)
  expect(launched).toHaveLength(1)
})

it('lets a second start wait for the first, or take its place', async () => {
  const { window, heard } = openWindow()
  const joining = capture('joins')
  const both = Promise.all([joining.start(window), joining.start(window)])
  await turn()
  await launched[0]!.write(READY)
  expect(await both).toEqual([STARTED, STARTED])
  expect(launched).toHaveLength(1)

  launched.length = 0
  const replacing = capture('replaces')
  const first = replacing.start(window)
  const failure = expect(first).rejects.toThrow('Helper exited (SIGTERM)')
  await turn()
  const second = replacing.start(window)
  await turn()
  expect(launched[0]!.signals).toEqual(['SIGTERM'])
  await launched[0]!.exit(null, 'SIGTERM')
  await failure
  await launched[1]!.write(READY)
  expect(await second).toEqual(STARTED)
  expect(heard).toEqual([['STOPPED', { reason: 'stopped', code: null, signal: 'SIGTERM' }]])
})

it('hears nothing more of a process that another has replaced', async () => {
  const { start, stop } = capture('joins')
  const { window, heard } = openWindow()
  const first = start(window)
  await turn()
  const [old] = launched
  await old!.write(READY)
  await first

  const stopped = stop()
  await old!.write(READY) // too late to serve the next start
  await vi.advanceTimersByTimeAsync(1000)
  await stopped
  const second = start(window)
  await turn()
  await old!.write({ type: 'pcm', ...CHUNK }, READY)
  await old!.exit(1, null, 'too late')
  expect(heard).toEqual([])

  await launched[1]!.write({ ...READY, mode: 'new' })
  expect(await second).toEqual({ ...STARTED, mode: 'new' })
  await launched[1]!.exit(0)
  expect(heard).toEqual([['STOPPED', { reason: 'exit', code: 0, signal: null }]])
})

it('tells why a helper did not start', async () => {
  const { start } = capture('joins')
  const { window, heard } = openWindow()

  const late = expect(start(window)).rejects.toThrow('Helper start timeout (10000ms)')
  await turn()
  await vi.advanceTimersByTimeAsync(10_000)
  await late
  expect(launched[0]!.signals).toEqual(['SIGTERM'])
  await launched[0]!.exit(null, 'SIGTERM')

  const wordy = start(window).catch((error: Error) => error.message)
  await turn()
  await launched[1]!.exit(3, null, `${'x'.repeat(10_000)}end\n`)
  const message = `${'x'.repeat(4092)}end`
  expect(await wordy).toBe(message)

  const unable = expect(start(window)).rejects.toThrow('EACCES')
  await turn()
  launched[2]!.emit('error', new Error('spawn EACCES'))
  await unable
  expect(heard.map((event) => (event as unknown[])[1])).toEqual([
    { reason: 'stopped', code: null, signal: 'SIGTERM' },
    { reason: 'exit', message, code: 3, signal: null },
    { reason: 'error', message: 'spawn EACCES' },
  ])
})

it('starts no helper that was stopped while it was looked for', async () => {
  let find = (_path: string): void => undefined
  const { start, stop } = capture('joins', () => new Promise((resolve) => (find = resolve)))
  const start1 = expect(start(null)).rejects.toThrow('Helper exited (SIGTERM)')
  await stop()
  find('/x')
  await start1
  expect(launched).toEqual([])
})
