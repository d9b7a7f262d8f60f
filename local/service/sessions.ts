import type { IncomingHttpHeaders } from 'node:http'
import { productNameIn } from '../../src/shared/productName'
import { browserOf } from './browser'
import { text } from './http'
import type { TokenClaims } from './tokens'
import type { Device, Session, World } from './world'

export const SESSION_ENDED = 4401

const SHELLS: Record<string, string> = { windows: 'Windows', mac: 'macOS', ios: 'iOS', android: 'Android' }

/** An app says where it runs. A browser says only what it is. */
export function deviceOf(headers: IncomingHttpHeaders): Device {
  const header = (name: string): string => text(headers[name])
  const id = header('x-device-id')
  const osName = SHELLS[header('x-platform')]
  if (!osName) return { id, ...browserOf(header('user-agent')) }
  return {
    id,
    name: header('x-device-model') || osName,
    osName,
    osVersion: header('x-os-version'),
    clientName: productNameIn(header('accept-language')),
    clientVersion: header('x-platform-version') || header('x-web-version'),
  }
}

/** Notes a sign of life. A session from before a restart is taken up again. */
export function touchSession(world: World, claims: TokenClaims, headers: IncomingHttpHeaders): void {
  const known = world.sessions.get(claims.sid)
  if (known) known.lastActiveAt = Date.now()
  else openSession(world, claims, deviceOf(headers))
}

export function openSession(world: World, claims: Omit<TokenClaims, 'target'>, device: Device): void {
  const { sid: id, id: userId, region } = claims
  world.sessions.set(id, { id, userId, region, device, lastActiveAt: Date.now() })
}

/** The most recently active first, and no two in the same place. */
export const byActivity = (a: Pick<Session, 'id' | 'lastActiveAt'>, b: typeof a): number =>
  b.lastActiveAt - a.lastActiveAt || a.id.localeCompare(b.id)

export const sessionsOf = (world: World, userId: string): Session[] =>
  [...world.sessions.values()].filter((session) => session.userId === userId).toSorted(byActivity)

/** Signs a device out: its token is refused from now on, and its sockets are closed. */
export function endSession(world: World, id: string): void {
  world.sessions.delete(id)
  world.revokedSessions.add(id)
  for (const connection of world.connections) {
    if (connection.claims.sid === id) connection.close(SESSION_ENDED, 'session ended')
  }
}
