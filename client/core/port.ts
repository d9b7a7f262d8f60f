import { shallowReactive } from 'vue'

const connectedMembers = new WeakMap<object, Set<string>>()

/**
 * A port is a question that a room asks of a room above it: a record of functions with inert defaults.
 * It may be connected at any time, so call `port.member()` when the answer is needed and never keep a
 * member. A computed value or watcher that asked runs again when the port is connected.
 */
export function definePort<T extends object>(defaults: T): T {
  const port = shallowReactive({ ...defaults })
  connectedMembers.set(port, new Set())
  return port
}

/** Puts the real answers behind a port; members that are not given keep what they have. Returns the undo. */
export function connectPort<T extends object>(port: T, answers: Partial<T>): () => void {
  const connected = connectedMembers.get(port)
  const names = Object.keys(answers)
  const before = Object.fromEntries(names.map((name) => [name, port[name as keyof T]]))
  const added = names.filter((name) => !connected?.has(name))
  Object.assign(port, answers)
  for (const name of added) connected?.add(name)
  return () => {
    Object.assign(port, before)
    for (const name of added) connected?.delete(name)
  }
}

/** The members that still have their default; undefined for anything that is not a port. */
export function unconnectedMembers(port: object): string[] | undefined {
  const connected = connectedMembers.get(port)
  return connected && Object.keys(port).filter((name) => !connected.has(name))
}
