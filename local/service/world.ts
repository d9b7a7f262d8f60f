import { createHash } from 'node:crypto'
import type { Answer, Call } from './http'
import { readToken, type TokenClaims } from './tokens'
import type { LiveTask } from './live/task'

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

/** Makes the next answers of a path late, wrong or different. */
export interface HttpFault {
  path: string
  times: number
  delayMs?: number
  status?: number
  code?: number
  msg?: string
  data?: unknown
  headers?: Record<string, string>
}

/** Makes the next socket answer to an action late, different or absent. */
export interface SocketAnswerFault {
  to: string
  times: number
  delayMs?: number
  omit?: boolean
  data?: Record<string, unknown>
}

export const MONTHLY_CREDIT_SECONDS = 36_000

/** Everything that the service remembers. In memory only: a restart or a reset forgets it. */
export class World {
  users = new Map<string, User>()
  revokedSessions = new Set<string>()
  tasks = new Map<number, LiveTask>()
  nextTaskId = 1001
  usedSeconds = new Map<string, number>()
  httpFaults: HttpFault[] = []
  socketFaults: SocketAnswerFault[] = []
  /** Close code for the next connections, as a refused token would give. */
  refusals: number[] = []
  /** While set, sockets hear everything and say nothing. */
  silent = false
  /** Slots of the areas: whatever an area keeps between calls lives under its own key. */
  readonly areas = new Map<string, unknown>()

  reset(): void {
    for (const task of this.tasks.values()) task.drop()
    Object.assign(this, { ...new World(), areas: this.areas })
    this.areas.clear()
  }

  /** An area's own memory, made on first use and forgotten at a reset. */
  area<T>(key: string, create: () => T): T {
    if (!this.areas.has(key)) this.areas.set(key, create())
    return this.areas.get(key) as T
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
      source: 'friend',
    }
    this.users.set(claims.id, user)
    return user
  }

  /** Who signed a call; null when nobody did or the session was ended. */
  claims(token: string | null | undefined): TokenClaims | null {
    const claims = readToken(token)
    return claims && !this.revokedSessions.has(claims.sid) ? claims : null
  }

  used(userId: string): number {
    return this.usedSeconds.get(userId) ?? 0
  }
}

/** Wraps an endpoint that only a signed-in caller may use. */
export function signedIn(world: World, handler: (call: Call, user: User, claims: TokenClaims) => Answer) {
  return (call: Call): Answer => {
    const claims = world.claims(call.headers.authorization)
    if (!claims) return { code: 401, msg: 'Please sign in again', status: 401 }
    return handler(call, world.user(claims), claims)
  }
}
