import type { Routes } from './http'
import { wavFile } from './live/wav'
import type { HttpFault, SocketAnswerFault, World } from './world'

/**
 * What a test may ask for. Several may stand in one call.
 * - `drop`: cut the live sockets without a close frame
 * - `close`: close them with a code
 * - `silent`: hear everything and say nothing, until false
 * - `send`: say this message on every live socket
 * - `refuse`: close the next connection at once with this code
 * - `answer`: next answer to a socket action late, different or absent
 * - `http`: next answer of a path late, failed or different
 */
export interface Faults {
  drop?: boolean
  close?: { code: number; reason?: string }
  silent?: boolean
  send?: Record<string, unknown>
  refuse?: number
  answer?: Partial<SocketAnswerFault> & { to: string }
  http?: Partial<HttpFault> & { path: string }
}

export function applyFaults(world: World, faults: Faults): void {
  const sockets = [...world.tasks.values()].flatMap((task) => (task.socket ? [task.socket] : []))
  if (faults.silent !== undefined) world.silent = faults.silent
  if (faults.refuse) world.refusals.push(faults.refuse)
  if (faults.answer) world.socketFaults.push({ times: 1, ...faults.answer })
  if (faults.http) world.httpFaults.push({ times: 1, ...faults.http })
  for (const socket of sockets) {
    if (faults.send) socket.send(JSON.stringify(faults.send))
    if (faults.close) socket.close(faults.close.code, faults.close.reason)
    if (faults.drop) socket.terminate()
  }
}

export function controlRoutes(world: World): Routes {
  return {
    'GET /_local/tasks': () => ({
      data: [...world.tasks.values()].map((task) => ({
        id: task.id,
        state: task.state,
        connected: task.socket !== null,
        audioMs: task.audioMs,
        start: task.start,
      })),
    }),
    'GET /_local/tasks/{id}/audio.wav': (call) => {
      const task = world.tasks.get(Number(call.params.id))
      return task
        ? { plain: wavFile(task.audio), type: 'audio/wav' }
        : { code: 404, msg: 'No such task', status: 404 }
    },
    'POST /_local/faults': (call) => {
      applyFaults(world, call.body as Faults)
      return {}
    },
    'POST /_local/reset': () => {
      world.reset()
      return {}
    },
  }
}
