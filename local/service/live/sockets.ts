import type { Server } from 'node:http'
import { WebSocketServer, type RawData } from 'ws'
import { SUMMARY_SOCKET_PATH } from '../../../src/shared/service/summary'
import { fields } from '../http'
import { summaryActions } from '../records/summarySocket'
import { requestAddress } from '../requestAddress'
import { SESSION_ENDED } from '../sessions'
import type { World } from '../world'
import { taskActions } from './actions'
import { Connection, type Message } from './connection'

const TASK_PATHS = ['/api/ws/asr', '/api/ws/speech']

/** Serves the interpretation sockets on the service's own port. */
export function attachSockets(server: Server, world: World): { close(): void } {
  const sockets = new WebSocketServer({ noServer: true })

  server.on('upgrade', (request, stream, head) => {
    const address = requestAddress(request)
    const isSummary = address?.pathname === SUMMARY_SOCKET_PATH
    if (!address || !(isSummary || TASK_PATHS.includes(address.pathname.replace(/^\/owner(?=\/)/, '')))) {
      stream.destroy()
      return
    }
    sockets.handleUpgrade(request, stream, head, (socket) => {
      socket.on('error', (error) => console.warn('[service] socket:', error.message))
      const claims = world.claims(address.searchParams.get('token'))
      const refusal = world.refusals.shift()
      if (!claims) {
        socket.close(SESSION_ENDED, 'token refused')
        return
      }
      const workspace = address.searchParams.get('enterpriseAccountId')
      const connection = new Connection(world, socket, claims, workspace)
      if (refusal) connection.close(refusal, 'refused')
      else serve(connection, (isSummary ? summaryActions : taskActions)(world, connection))
    })
  })

  return {
    close() {
      for (const socket of sockets.clients) socket.terminate()
      sockets.close()
    },
  }
}

function serve(
  connection: Connection,
  actions: { take(message: Message): void; hear?(sound: Buffer): void },
): void {
  connection.socket.on('message', (raw: RawData, isBinary: boolean) => {
    const bytes = raw as Buffer
    if (isBinary) {
      actions.hear?.(bytes)
      return
    }
    const message = parse(bytes.toString('utf8'))
    if (message) actions.take(message)
  })
}

function parse(text: string): Message | null {
  try {
    const message = fields(JSON.parse(text))
    return typeof message.action === 'string' ? (message as Message) : null
  } catch {
    return null // not a message of ours
  }
}
