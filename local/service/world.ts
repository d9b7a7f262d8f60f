import { createHash } from 'node:crypto'
import type { Connection } from './live/connection'
import type { LiveTask } from './live/task'
import type { AnswerFault, HttpFault, ResultFault } from './pendingFaults'
import { defaultSettings } from './settings'
import { readToken, withoutBearer, type TokenClaims } from './tokens'

export interface User {
  id: string
  nickname: string
  phone: string | null
  email: string | null
  avatar: string | null
  role: string
  createTime: number
  source: string | null
}

/** One signed-in device of an account. */
export interface Session {
  id: string
  userId: string
  region: string
  device: Device
  lastActiveAt: number
  /** From the time when devices shared one credential: it can't be signed out alone. */
  isLegacy?: boolean
}

export interface Device {
  /** Empty when the client sent none; then every sign-in is a device of its own. */
  id: string
  name: string
  osName: string
  osVersion: string
  clientName: string
  clientVersion: string
}

/**
 * Everything that the service remembers. Given a folder (see `storage/`), accounts, tasks and the areas'
 * data outlive the process; settings, faults and connections never do.
 */
export class World {
  settings = defaultSettings()
  users = new Map<string, User>()
  sessions = new Map<string, Session>()
  revokedSessions = new Set<string>()
  /** Tokens that a newer one has replaced. */
  retiredTokens = new Set<string>()
  connections = new Set<Connection>()
  tasks = new Map<number, LiveTask>()
  nextTaskId = 1001
  /** Interpreted seconds of each purse: a user's own, or one in an organisation. */
  usedSeconds = new Map<string, number>()
  httpFaults: HttpFault[] = []
  socketFaults: AnswerFault[] = []
  resultFaults: ResultFault[] = []
  /** Refreshed tokens that the next signed answers carry. */
  renewals: { dropOld?: boolean }[] = []
  /** Close code for the next connections, as a refused token would give. */
  refusals: number[] = []
  /** While set, sockets hear everything and say nothing. */
  silent = false
  /** Slots of the areas: whatever an area keeps between calls lives under its own key. */
  readonly areas = new Map<string, unknown>()
  /** Changes are saved within a moment anyway; this is for one that no crash may undo. */
  saveNow: (() => void) | null = null

  reset(): void {
    for (const connection of this.connections) connection.socket.terminate()
    Object.assign(this, { ...new World(), areas: this.areas, saveNow: this.saveNow })
    this.areas.clear()
  }

  /**
   * An area's own memory, made on first use and forgotten at a reset. Change it in place, from anywhere:
   * it is saved by itself and is there again after a restart.
   *
   * It may hold plain objects, arrays, Maps, Sets, Dates and Buffers. It may not hold functions, timers,
   * sockets or instances of our classes, and it names users, tasks and other keys' objects by id, since
   * each key comes back as a copy of its own. Avoid addresses of the service: its port may change.
   * `create` doesn't run for a stored value, so a new shape needs a new key.
   */
  area<T>(key: string, create: () => T): T {
    if (!this.areas.has(key)) this.areas.set(key, create())
    return this.areas.get(key) as T
  }

  /** Also what areas keep under a key that names the user, as in `memory of 7`. */
  forgetUser(id: string): void {
    this.users.delete(id)
    const isOwn = new RegExp(` of ${id}( |$)`)
    for (const key of this.areas.keys()) if (isOwn.test(key)) this.areas.delete(key)
  }

  userId(target: string): string {
    return String(createHash('sha256').update(target).digest().readUInt32BE(0) + 10_000)
  }

  user(claims: Pick<TokenClaims, 'id' | 'target'>): User {
    const known = this.users.get(claims.id)
    if (known) return known
    const isMail = claims.target.includes('@')
    const user: User = {
      id: claims.id,
      nickname: isMail ? claims.target.split('@')[0]! : `User ${claims.target.slice(-4)}`,
      phone: isMail ? null : claims.target,
      email: isMail ? claims.target : null,
      avatar: null,
      role: 'user',
      createTime: Date.now(),
      source: this.settings.registrationSource,
    }
    this.users.set(claims.id, user)
    return user
  }

  /** Who signed a call; null when nobody did or the session was ended. */
  claims(token: string | null | undefined): TokenClaims | null {
    const claims = readToken(token)
    const isValid =
      claims && !this.revokedSessions.has(claims.sid) && !this.retiredTokens.has(withoutBearer(token))
    return isValid ? claims : null
  }

  used(purse: string): number {
    return this.usedSeconds.get(purse) ?? 0
  }
}

/** Interpretation in an organisation is counted apart from the user's own. */
export const purseOf = (userId: string, workspace: string | null): string =>
  workspace ? `${userId}:${workspace}` : userId
