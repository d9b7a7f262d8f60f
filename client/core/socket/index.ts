/**
 * The one way to open a socket to the service: a limit for its opening, answered pings, an age limit for
 * sound, and one report of its end. It needs nothing of a page but `watchLineReturn`, so a worker can use it.
 * Addresses, tries, messages and what refused sound means belong to whoever opens it.
 */
export { isSpeechMissed } from './gaps'
export { watchLineReturn } from './lineReturn'
export { NO_PINGS, soundDelayMs, unansweredMs } from './pings'
export type { PingRecord, PingRules } from './pings'
export { NoSocketError, openServiceSocket, SOCKET_CLOSE } from './serviceSocket'
export type { ServiceSocket, ServiceSocketOptions } from './serviceSocket'
