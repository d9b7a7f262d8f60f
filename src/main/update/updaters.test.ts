/*
 * Checks, with both Electron modules replaced by bare emitters, that a failed installation is
 * reported once and only after it was asked for.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import { SystemUpdater } from './updaters'

/**
 * Mock factories run before the static imports, so the shared emitter must be created here, with
 * its own import.
 */
const { autoUpdater } = await vi.hoisted(async () => {
  const { EventEmitter: Emitter } = await import('node:events')
  return { autoUpdater: new Emitter() }
})
vi.mock('electron', () => ({ autoUpdater }))
vi.mock('electron-updater', () => ({
  NsisUpdater: EventEmitter,
  MacUpdater: class extends EventEmitter {
    quitAndInstall(): void {}
  },
}))

it('tells of an installation that the system gives up, once', () => {
  // An emitter throws on an `error` nobody listens to, which would end the test at the first one.
  autoUpdater.on('error', () => undefined)
  const onInstallFailed = vi.fn()
  const updater = new SystemUpdater(onInstallFailed)
  autoUpdater.emit('error', new Error('No network'))
  expect(onInstallFailed).not.toHaveBeenCalled()
  updater.quitAndInstall()
  autoUpdater.emit('error', new Error('Read-only volume'))
  autoUpdater.emit('error', new Error('No network'))
  expect(onInstallFailed).toHaveBeenCalledOnce()
})
