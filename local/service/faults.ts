import { announce, type Notice } from './live/notices'
import type { Connection, Message } from './live/connection'
import { taskOn } from './live/task'
import type { AnswerFault, Counted, HttpFault, ResultFault } from './pendingFaults'
import { endSession } from './sessions'
import { viewerOn } from './share/audience'
import { allTickets } from './share/tickets'
import type { World } from './world'

type Asked<Fault extends Counted, Key extends keyof Fault> = Partial<Fault> & Pick<Fault, Key>

/** What a test may ask for. Several may stand in one call; faults happen once unless `times` says more. */
export interface Faults {
  /** Only the sockets of this task, where sockets are meant. */
  task?: number
  /** Only the sockets of those who watch a presentation. */
  viewers?: boolean
  /** Only the sockets of this side of a call. */
  side?: 'host' | 'guest'
  /** Forget the tickets that viewers hold, whatever expiry they were told. */
  expireTickets?: boolean
  /** Cut the live sockets without a close frame. */
  drop?: boolean
  /** Leave them open, and read nothing from them any more. */
  stall?: boolean
  /** Close them with a code; 1006 cuts the line. */
  close?: { code: number; reason?: string }
  /** Hear everything and say nothing, until false. */
  silent?: boolean
  /** Say this message on every live socket. */
  send?: Message
  /** Announce something, and do what was announced. */
  notify?: Notice
  /** Close the next connection at once with this code. */
  refuse?: number
  answer?: Asked<AnswerFault, 'to'>
  results?: Asked<ResultFault, 'how'>
  http?: Asked<HttpFault, 'path'>
  /** Hand a refreshed token out with the next signed answer, and refuse the old one if asked. */
  renewToken?: { dropOld?: boolean }
  /** Sign every device out. */
  revokeSessions?: boolean
}

const FAULTS: Record<keyof Faults, true> = {
  task: true,
  viewers: true,
  side: true,
  expireTickets: true,
  drop: true,
  stall: true,
  close: true,
  silent: true,
  send: true,
  notify: true,
  refuse: true,
  answer: true,
  results: true,
  http: true,
  renewToken: true,
  revokeSessions: true,
}
export const isFault = (name: string): name is keyof Faults => Object.hasOwn(FAULTS, name)

function disturb(world: World, connection: Connection, faults: Faults): void {
  if (faults.send) connection.postUnchecked(faults.send)
  if (faults.notify) announce(world, connection, faults.notify)
  if (faults.close) connection.close(faults.close.code, faults.close.reason)
  if (faults.stall) connection.socket.pause()
  if (faults.drop) connection.close(1006)
}

export function applyFaults(world: World, faults: Faults): void {
  if (faults.silent !== undefined) world.silent = faults.silent
  if (faults.refuse) world.refusals.push(faults.refuse)
  if (faults.answer) world.socketFaults.push({ times: 1, ...faults.answer })
  if (faults.results) world.resultFaults.push({ times: 1, ...faults.results })
  if (faults.http) world.httpFaults.push({ times: 1, ...faults.http })
  if (faults.renewToken) world.renewals.push(faults.renewToken)
  if (faults.expireTickets) allTickets(world).clear()
  for (const connection of world.connections) {
    if (faults.side && connection.callSide !== faults.side) continue
    if (faults.viewers && !viewerOn.has(connection)) continue
    if (faults.task !== undefined && taskOn.get(connection)?.id !== faults.task) continue
    disturb(world, connection, faults)
  }
  if (faults.revokeSessions) for (const id of world.sessions.keys()) endSession(world, id)
}
