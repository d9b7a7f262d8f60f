/**
 * A port is a question that a room asks of a room above it: a record of functions with harmless
 * defaults. The application connects the real ones at start-up, so imports only ever point down.
 */
export function definePort<T extends object>(defaults: T): T {
  return { ...defaults }
}

/** Puts the real answers behind a port. Members that are not given keep what they have. */
export function connectPort<T extends object>(port: T, answers: Partial<T>): void {
  Object.assign(port, answers)
}
