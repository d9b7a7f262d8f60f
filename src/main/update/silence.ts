/**
 * The updater means to give up a server that has fallen silent, but watches the request's socket for that, and
 * Electron's requests show none. It would wait until the application ends, and every later check with it.
 */
import type { ClientRequest } from 'node:http'
import type { AppUpdater } from 'electron-updater'

interface Executor {
  addTimeOutHandler(request: ClientRequest, fail: (error: Error) => void, limitMs: number): void
}

function limitSilence(request: ClientRequest, fail: (error: Error) => void, limitMs: number): void {
  const timer = setTimeout(() => {
    request.abort()
    fail(new Error('Request timed out'))
  }, limitMs)
  const stop = (): void => clearTimeout(timer)
  request.on('response', (response) => {
    timer.refresh()
    response.on('data', () => void timer.refresh())
  })
  request.on('close', stop)
  request.on('abort', stop)
  request.on('error', stop)
  // Another request follows the address.
  request.on('redirect', stop)
}

export function giveUpSilentServers(updater: AppUpdater): void {
  const { httpExecutor } = updater as unknown as { httpExecutor: Executor }
  httpExecutor.addTimeOutHandler = limitSilence
}
