/** What each window may do with recordings. A window is known by its page's id, the `owner`. */
import { randomUUID } from 'node:crypto'
import { RecordingError } from '../errors'
import type { RecordingPlaybackGrants } from '../playback/grants'
import type { RecordingStorage } from '../storage'

export interface OwnerState {
  /** The scope of its last request; a new object with every request. */
  scope: { key: string } | null
  /** The last change to another scope. */
  change: { key: string; generation: number; done: Promise<void> } | null
  authorization: { key: string; token: string } | null
  /** Raised by every revocation; long work fails when it has moved. */
  generation: number
  /** The `begin` and `finish` calls under way. */
  inFlight: number
  phase: 'open' | 'closing' | 'flushed'
  exports: Set<AbortController>
}

export class RecordingOwners {
  private readonly states = new Map<number, OwnerState>()

  constructor(
    private readonly storage: RecordingStorage,
    private readonly grants: RecordingPlaybackGrants,
  ) {}

  stateOf(owner: number): OwnerState {
    const state = this.states.get(owner) ?? {
      scope: null,
      change: null,
      authorization: null,
      generation: 0,
      inFlight: 0,
      phase: 'open',
      exports: new Set(),
    }
    this.states.set(owner, state)
    return state
  }

  hasOwner(owner: number): boolean {
    const { phase, inFlight } = this.stateOf(owner)
    return phase !== 'flushed' && (inFlight > 0 || this.storage.sessions.hasOwner(owner))
  }

  /** Ends all that a window, or every window, has open. Settles when the sessions are finished. */
  finishOwner(owner?: number): Promise<void> {
    for (const state of owner === undefined ? this.states.values() : [this.stateOf(owner)]) {
      for (const running of state.exports) running.abort()
      state.authorization = null
      if (owner !== undefined) state.generation++
    }
    void this.grants.revoke(owner)
    return this.storage.sessions.finishOwner(owner)
  }

  /** A window works in one scope at a time. It returns a promise only when the old one must be ended first. */
  enterScope(owner: number, key: string, isStillCalling: () => boolean): Promise<void> | undefined {
    const state = this.stateOf(owner)
    if (!state.scope || state.scope.key === key) {
      state.scope = { key }
      return undefined
    }
    // A page asks several things of a new account at once. None of these calls may overtake the others.
    if (state.change?.key !== key || state.change.generation !== state.generation) {
      const done = this.finishOwner(owner)
      state.change = { key, generation: state.generation, done }
    }
    const { generation, done } = state.change
    return done.then(() => {
      if (state.generation !== generation || !isStillCalling())
        throw new RecordingError('Recording session changed')
      state.scope = { key }
    })
  }

  async revokeSession(owner: number): Promise<void> {
    const state = this.stateOf(owner)
    const { scope } = state
    await this.finishOwner(owner)
    // What a request has opened meanwhile must still be ended by the next change of scope.
    if (state.scope === scope) state.scope = null
  }

  authorizeSession(owner: number, scope: unknown): string {
    const state = this.stateOf(owner)
    const key = this.storage.scopeKey(scope)
    if (state.phase !== 'open') throw new RecordingError('Recording window closing')
    if (state.authorization?.key !== key) state.authorization = { key, token: randomUUID() }
    return state.authorization.token
  }

  /** Null also when a revocation or a closing window came first, or overtook it. */
  async begin(owner: number, scope: unknown, taskId: unknown, metadata: unknown, token: unknown) {
    const { sessions, scopeKey } = this.storage
    const state = this.stateOf(owner)
    const { authorization } = state
    if (authorization?.key !== scopeKey(scope) || authorization.token !== token) return null
    if (state.phase !== 'open') throw new RecordingError('Recording window closing')
    return this.countInFlight(state, async () => {
      const handle = await sessions.begin(scope, taskId, owner, metadata)
      if (state.phase === 'open' && state.authorization === authorization) return handle
      // A revocation may have finished it already; any other failure has set the library's error flag.
      if (handle) await sessions.finish(handle, owner).catch(() => undefined)
      return null
    })
  }

  async append(owner: number, handle: unknown, pcm: unknown, isIncomplete: unknown): Promise<void> {
    if (!this.stateOf(owner).authorization) return
    await this.storage.sessions.append(handle, pcm, owner, isIncomplete === true)
  }

  finish(owner: number, handle: unknown): Promise<void> {
    return this.countInFlight(this.stateOf(owner), () => this.storage.sessions.finish(handle, owner))
  }

  private async countInFlight<T>(state: OwnerState, work: () => Promise<T>): Promise<T> {
    state.inFlight++
    try {
      return await work()
    } finally {
      state.inFlight--
    }
  }
}
