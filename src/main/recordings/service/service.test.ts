/*
 * Drives the whole recording service through its channel, as the page would, with a fake electron
 * and a real folder on disk. The fake collects each registered handler by name, and the tests call
 * those handlers directly. Every test builds its own service with start(), which already holds one
 * finished recording of task 1, while new sessions are for task 7. The tests cover access by
 * window and account, revoked tokens, deletion, stops caused by the disk, and the held quit.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { BrowserWindow } from 'electron'
import { afterEach, expect, it, vi } from 'vitest'
import type { RecordingLibraryInfo } from '@shared/desktop/recordings'
import { createChannels } from '../../channels'
import type { Shell } from '../../shell'
import { CHECKPOINT_INTERVAL_MS } from '../sessions/sessions'
import { setFaults } from '../testing/faults'
import { createFixture, SCOPE, sound } from '../testing/fixture'
import { createRecordingStorageService } from './service'

/**
 * vi.mock is moved above the imports, so what its factory uses must be hoisted too. The app,
 * ipcMain and protocol share one map, which works as long as no name is registered twice.
 */
const { electron, handlers } = vi.hoisted(() => {
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  const on = (name: string, handler: () => unknown) => handlers.set(name, handler)
  const app = { on, getPath: vi.fn(), quit: vi.fn() }
  return {
    handlers,
    electron: {
      app,
      ipcMain: { on, handle: on },
      protocol: { handle: on },
      dialog: { showSaveDialog: vi.fn() },
    },
  }
})
vi.mock('electron', () => electron)
// Wraps the real file calls, so that a test can make a chosen one fail with setFaults.
vi.mock('node:fs/promises', async (original) =>
  (await import('../testing/faults')).withFaults(await original()),
)
// The service refuses every call on a system that is neither of the two, so the tests must not
// depend on the machine they run on.
vi.mock('@shared/systemName', () => ({ isMac: true, isWindows: false, systemName: 'darwin' }))

const ORIGIN = 'https://app.example'
const OTHER_USER = { ...SCOPE, userId: 43 }
const FAILED = /^Recording storage operation failed$/

afterEach(() => void vi.useRealTimers())

function createWindow(id: number) {
  const isDestroyed = () => false
  return { isDestroyed, webContents: { id, isDestroyed, mainFrame: { url: ORIGIN }, send: vi.fn() } }
}

async function start() {
  const fixture = await createFixture()
  const id = await fixture.record(1)
  electron.app.getPath.mockReturnValue(fixture.folder)
  electron.app.quit.mockClear()
  const [main, floating] = [createWindow(1), createWindow(2)]
  const windows = { main, floating } as unknown as Shell['windows']
  const channels = createChannels(windows, { appOrigin: () => ORIGIN })
  const service = createRecordingStorageService({ windows, channels } as Shell, fixture.options)
  // The sender's frame is its main frame, as in a live page; otherwise a change of scope would end
  // with "Recording session changed".
  const send = (channel: string, { webContents: sender } = main, ...args: unknown[]) =>
    handlers.get(channel)!({ sender, senderFrame: sender.mainFrame }, ...args)
  const call = async <T>(...args: unknown[]) => (await send('RECORDING_STORAGE', main, ...args)) as T
  const begin = async () => call<string>('begin', SCOPE, 7, {}, await call('authorizeSession', SCOPE))
  return { ...fixture, id, main, floating, service, send, call, begin }
}

it('serves the main window only, and tells it no causes', async () => {
  const { call, send, floating } = await start()
  await expect(send('RECORDING_STORAGE', floating, 'list', SCOPE)).rejects.toThrow(
    'Recording storage unavailable',
  )
  // The scope is read before the service's try block, so this message reaches the page unchanged,
  // unlike the two below.
  await expect(call('list', { userId: '..' })).rejects.toThrow('Invalid recording scope')
  // Every object inherits this name, so only a check for own properties refuses it.
  await expect(call('constructor')).rejects.toThrow(FAILED)
  await expect(call('playUrl', SCOPE, '../x')).rejects.toThrow(FAILED)
})

it('ends all of one account before it answers for another', async () => {
  const { call, begin, id, service, folder, restart } = await start()
  const handle = await begin()
  await call('append', handle, sound(16))
  const url = await call<string>('playUrl', SCOPE, id)
  const target = join(folder, 'exported.m4a')
  // The account changes while the dialog is open: the list call finishes the session, aborts the
  // export and moves the window to the other scope. The dialog then still gives a path, which must
  // not be written.
  electron.dialog.showSaveDialog.mockImplementationOnce(async () => {
    expect(await call('list', OTHER_USER)).toEqual([])
    return { canceled: false, filePath: target }
  })
  await expect(call('export', SCOPE, id)).rejects.toThrow(FAILED)
  expect([existsSync(target), service.hasOwner(1)]).toEqual([false, false])
  expect(handlers.get('rovuze-recording')!(new Request(url))).toMatchObject({ status: 403 })
  // The first argument is a handle and no scope, so this call does not switch back. The
  // authorization is gone, so the chunk is dropped without an error, and 16 samples of 2 bytes
  // leave 32 bytes below.
  await call('append', handle, sound(16))
  expect((await restart().list(SCOPE)).find(({ taskId }) => taskId === 7)).toMatchObject({
    state: 'ready',
    bytes: 32,
  })
})

it('lets calls for another account that come together wait for the same change', async () => {
  const { call, begin, service } = await start()
  await begin()
  // The first call starts the change, and the second finds the same key and generation and waits
  // for the same promise.
  const answers = Promise.all([call('info', OTHER_USER), call('list', OTHER_USER)])
  expect(await answers).toEqual([expect.objectContaining({ fileCount: 0 }), []])
  expect(service.hasOwner(1)).toBe(false)
  // The call for user 44 raises the generation before this change is done, so this one fails
  // instead of moving the window back.
  const overtaken = expect(call('info', SCOPE)).rejects.toThrow('Recording session changed')
  expect(await call('list', { ...SCOPE, userId: 44 })).toEqual([])
  await overtaken
})

it('opens nothing for a token that is revoked, before or during the call', async () => {
  const { call, service } = await start()
  const token = await call('authorizeSession', SCOPE)
  const overtaken = call('begin', SCOPE, 7, {}, token)
  // No session is open yet; the window counts as an owner because the begin call is in flight.
  expect(service.hasOwner(1)).toBe(true)
  await call('revokeSession')
  expect([await overtaken, await call('begin', SCOPE, 7, {}, token), service.hasOwner(1)]).toEqual([
    null,
    null,
    false,
  ])
})

it('deletes a recording that the window is playing', async () => {
  const { call, id } = await start()
  await call('playUrl', SCOPE, id)
  expect(await call('delete', SCOPE, [id])).toMatchObject({ deletedCount: 1 })
})

it.each(['RECORDING_LOW_SPACE', 'RECORDING_WRITE_FAILED'])(
  'stops with %s and keeps the sound',
  async (reason) => {
    const { call, begin, main, machine } = await start()
    // Only the checkpoint interval is faked. The polling below and the rest of the service keep
    // their real timers.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const handle = await begin()
    await call('append', handle, sound(1600))
    const isLow = reason === 'RECORDING_LOW_SPACE'
    // One byte below the reserve of 1,000,000,000.
    if (isLow) machine.freeBytes = 999_999_999
    else setFaults((call) => (call === 'datasync' ? 'EIO' : undefined))
    vi.advanceTimersByTime(CHECKPOINT_INTERVAL_MS)
    vi.useRealTimers()
    await expect.poll(() => main.webContents.send).toHaveBeenCalledWith('RECORDING_STOPPED', handle, reason)
    // Low space is the one cause that the page is told; EIO is hidden behind the general text.
    await expect(call('append', handle, sound(1))).rejects.toThrow(isLow ? reason : FAILED)
    // 1600 samples of 2 bytes make 3200 bytes. The second row is the recording that start() made.
    expect(await call('list', SCOPE)).toMatchObject([{ state: 'interrupted', bytes: 3200 }, {}])
    expect((await call<RecordingLibraryInfo>('info', SCOPE)).isDiskFull).toBe(isLow || undefined)
    // Nobody says that the end is missing when the window was closed meanwhile.
    await call('taskEnded', SCOPE, 7)
    expect(await call('list', SCOPE)).toMatchObject([{ incomplete: true }, {}])
  },
)

it.each([true, false])('holds close and quit for one flush (the page answers: %s)', async (answers) => {
  const { begin, call, send, main, service } = await start()
  const handle = await begin()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const quit = { preventDefault: vi.fn() }
  // This flush and those of the two quits share one promise, so the page is asked once.
  const flushed = service.flushWindow(main as unknown as BrowserWindow)
  handlers.get('before-quit')!(quit)
  handlers.get('before-quit')!(quit)
  expect(main.webContents.send).toHaveBeenCalledOnce()
  send('RECORDING_FLUSH_COMPLETE', main, 'another id')
  // One millisecond short of the limit the session must still take sound, although the window gets
  // no new authorization.
  vi.advanceTimersByTime(4999)
  await call('append', handle, sound(16))
  await expect(call('authorizeSession', SCOPE)).rejects.toThrow(FAILED)
  expect(electron.app.quit).not.toHaveBeenCalled()

  // The second argument of the last message is the flush id, the only one that ends the wait
  // early.
  if (answers) send('RECORDING_FLUSH_COMPLETE', main, main.webContents.send.mock.lastCall![1])
  else vi.advanceTimersByTime(1)
  await flushed
  vi.useRealTimers()
  // When the time runs out, the flush settles without waiting for the sessions to finish, so the
  // row may become ready a little later.
  await expect.poll(() => call('list', SCOPE)).toMatchObject([{ state: 'ready', bytes: 32 }, {}])
  await expect.poll(() => electron.app.quit).toHaveBeenCalledOnce()
  // This third quit passes: the count of refused ones stays at two.
  handlers.get('before-quit')!(quit)
  expect(quit.preventDefault).toHaveBeenCalledTimes(2)
})
