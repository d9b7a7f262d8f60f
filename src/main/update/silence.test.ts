/*
 * Runs the library's HTTP executor against a local server to show that the time limit counts
 * silence and not total duration. The executor hides the socket event, so the replaced timeout
 * handler is what ends a request. One path never answers, one stops midway and one answers slowly
 * to the end.
 */
import { once } from 'node:events'
import { type ClientRequest, createServer, request as startRequest, type RequestOptions } from 'node:http'
import type { AddressInfo } from 'node:net'
import { CancellationToken, HttpExecutor } from 'builder-util-runtime'
import type { AppUpdater } from 'electron-updater'
import { expect, it, onTestFinished } from 'vitest'
import { giveUpSilentServers } from './silence'

/** Like Electron's, its requests show no socket. */
class Executor extends HttpExecutor<ClientRequest> {
  createRequest(options: RequestOptions, callback: (response: unknown) => void): ClientRequest {
    const request = startRequest(options, callback)
    // Bound before `on` is replaced below, otherwise the replacement would call itself.
    const on = request.on.bind(request) as (name: string, listener: () => void) => ClientRequest
    return Object.assign(request, {
      // Listeners for `socket` are dropped, so a limit that waits for the socket never starts.
      on: (name: string, listener: () => void) => (name === 'socket' ? request : on(name, listener)),
    })
  }
}

const PIECES = 6
const LIMIT_MS = 200

/** `/slow` takes longer than the limit, but is never silent for so long. */
async function serve(): Promise<number> {
  const server = createServer(async ({ url }, response) => {
    if (url === '/silent') return
    response.write('begun ')
    if (url === '/stalled') return
    for (let piece = 0; piece < PIECES; piece++) {
      // Six pauses of 50 ms make 300 ms, beyond the limit of 200, while each single pause stays
      // well below it.
      await new Promise((resolve) => setTimeout(resolve, LIMIT_MS / 4))
      response.write(`${piece}`)
    }
    response.end()
  })
  // Port 0 lets the system choose a free one.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    server.close()
    // The silent and stalled answers are never ended, so their connections must be cut.
    server.closeAllConnections()
  })
  return (server.address() as AddressInfo).port
}

it.each([
  ['/silent', 'timed out'],
  ['/stalled', 'timed out'],
  ['/slow', 'begun 012345'],
])('waits for an update server only while it hears of it: %s', async (path, outcome) => {
  const httpExecutor = new Executor()
  giveUpSilentServers({ httpExecutor } as unknown as AppUpdater)
  const options = { protocol: 'http:', hostname: '127.0.0.1', port: await serve(), path, timeout: LIMIT_MS }
  const answer = httpExecutor.request(options, new CancellationToken())
  // A rejection is turned into its text, so failures and answers are compared alike.
  expect(await answer.catch(String)).toContain(outcome)
})
