/*
 * Takes over the upgrade requests of the HTTP server and joins each socket to the actions of its
 * path. After the handshake a socket needs claims, from a token or a guest's query; only then are
 * its Connection and actions made, and serve feeds them sound and messages. The trial path leaves
 * this route early and goes through none of these steps here.
 */
import type { Server } from 'node:http'
import { WebSocketServer, type RawData } from 'ws'
import { CALL_GUEST_SOCKET_PATH } from '../../../src/shared/service/callSocket'
import { SHARE_VIEWER_SOCKET_PATH } from '../../../src/shared/service/shareSocket'
import { SUMMARY_SOCKET_PATH } from '../../../src/shared/service/summary'
import { admitGuest, guestActions, hostActions } from '../call/sockets'
import { fields } from '../http'
import { serveTrial, TRIAL_SOCKET_ENDPOINT } from '../onboarding/socket'
import { summaryActions } from '../records/summarySocket'
import { requestAddress } from '../requestAddress'
import { SESSION_ENDED } from '../sessions'
import { viewerActions } from '../share/viewerSocket'
import type { World } from '../world'
import { taskActions } from './actions'
import { Connection, type Message } from './connection'

type Actions = { take(message: Message): void; hear?(sound: Buffer): void }
type OpenActions = (world: World, connection: Connection, query: URLSearchParams) => Actions

const taskOrCallActions: OpenActions = (world, connection, query) =>
  query.has('callroom') ? hostActions(world, connection, query) : taskActions(world, connection)

/** Who answers on which path. */
const SOCKETS = new Map<string, OpenActions>([
  ['/api/ws/asr', taskOrCallActions],
  [CALL_GUEST_SOCKET_PATH, guestActions],
  ['/api/ws/speech', taskActions],
  [SUMMARY_SOCKET_PATH, summaryActions],
  [SHARE_VIEWER_SOCKET_PATH, viewerActions],
])

/** Serves the interpretation sockets on the service's own port. */
export function attachSockets(server: Server, world: World): { close(): void } {
  // Doesn't listen on a port itself. It keeps track of the sockets it upgraded, those of the trial
  // too, and close() relies on that.
  const sockets = new WebSocketServer({ noServer: true })

  server.on('upgrade', (request, stream, head) => {
    const address = requestAddress(request)
    if (address?.pathname === `/api${TRIAL_SOCKET_ENDPOINT}`) {
      sockets.handleUpgrade(request, stream, head, (socket) =>
        serveTrial(world, socket, address.searchParams),
      )
      return
    }
    const actionsFor = address && SOCKETS.get(address.pathname.replace(/^\/owner(?=\/)/, ''))
    if (!actionsFor) {
      // With an upgrade listener in place Node leaves the stream to it, so one for an unknown path
      // would otherwise stay open.
      stream.destroy()
      return
    }
    sockets.handleUpgrade(request, stream, head, (socket) => {
      // Without a listener an 'error' event would throw and could end the process.
      socket.on('error', (error) => console.warn('[service] socket:', error.message))
      const { searchParams: query } = address
      const claims = actionsFor === guestActions ? admitGuest(world, query) : world.claims(query.get('token'))
      // Taken before the claims are looked at, so a socket without claims uses up a queued refusal
      // as well.
      const refusal = world.refusals.shift()
      if (!claims) {
        // Closed only after the handshake, since a browser can read a close code but not why an
        // upgrade failed.
        socket.close(SESSION_ENDED, 'token refused')
        return
      }
      const workspace = query.get('enterpriseAccountId')
      const connection = new Connection(world, socket, claims, workspace)
      if (refusal) connection.close(refusal, 'refused')
      else serve(connection, actionsFor(world, connection, query))
    })
  })

  return {
    close() {
      for (const socket of sockets.clients) socket.terminate()
      sockets.close()
    },
  }
}

function serve(connection: Connection, actions: Actions): void {
  connection.socket.on('message', (raw: RawData, isBinary: boolean) => {
    // Holds as long as the socket's binaryType keeps its default, which gives a single Buffer.
    const bytes = raw as Buffer
    if (isBinary) {
      actions.hear?.(bytes)
      return
    }
    const message = parse(bytes.toString('utf8'))
    if (message) actions.take(message)
  })
}

/**
 * Null for broken JSON and for an action that is missing or no string; serve then ignores the
 * message and keeps the socket open.
 */
function parse(text: string): Message | null {
  try {
    const message = fields(JSON.parse(text))
    return typeof message.action === 'string' ? (message as Message) : null
  } catch {
    return null // not a message of ours
  }
}
