import { type Ref, ref, shallowReactive, watch } from 'vue'

const connectedMembers = new WeakMap<object, Set<string>>()
const revisions = new WeakMap<object, Ref<number>>()

/**
 * A port is a question that a lower layer asks of a higher one: a record of functions with inert defaults.
 * It may be connected at any time, so call `port.member()` when the answer is needed and never keep a
 * member. A computed value or watcher that asked runs again when the port is connected.
 */
export function definePort<T extends object>(defaults: T): T {
  const port = shallowReactive({ ...defaults })
  connectedMembers.set(port, new Set())
  revisions.set(port, ref(0))
  return port
}

function announceChange(port: object): void {
  const revision = revisions.get(port)
  if (revision) revision.value += 1
}

/**
 * For code that keeps what a member has made or was given. Called once for each connection or undo, when
 * all its members are in place, until the current scope ends.
 */
export function watchPort(port: object, onChange: () => void): void {
  watch(() => revisions.get(port)?.value, onChange, { flush: 'sync' })
}

/** Puts the real answers behind a port; members that are not given keep what they have. Returns the undo. */
export function connectPort<T extends object>(port: T, answers: Partial<T>): () => void {
  const connected = connectedMembers.get(port)
  const names = Object.keys(answers)
  const before = Object.fromEntries(names.map((name) => [name, port[name as keyof T]]))
  const added = names.filter((name) => !connected?.has(name))
  Object.assign(port, answers)
  for (const name of added) connected?.add(name)
  announceChange(port)
  return () => {
    Object.assign(port, before)
    for (const name of added) connected?.delete(name)
    announceChange(port)
  }
}

/** The members that still have their default; undefined for anything that is not a port. */
export function unconnectedMembers(port: object): string[] | undefined {
  const connected = connectedMembers.get(port)
  return connected && Object.keys(port).filter((name) => !connected.has(name))
}
