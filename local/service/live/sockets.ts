import type { Server } from 'node:http'
import { WebSocketServer, type RawData, type WebSocket } from 'ws'
import { launches } from '../areas/realtime'
import { MONTHLY_CREDIT_SECONDS, type World } from '../world'
import { LiveTask, type Message } from './task'

const TASK_PATHS = ['/api/ws/asr', '/api/ws/speech']
const TOKEN_REFUSED = 4401
const ORDERLY = 1000
const BYTES_PER_SECOND = 32_000

/** Serves the interpretation sockets on the service's own port. */
export function attachSockets(server: Server, world: World): { close(): void } {
  const sockets = new WebSocketServer({ noServer: true })

  server.on('upgrade', (request, stream, head) => {
    const address = new URL(request.url ?? '/', 'http://localhost')
    if (!TASK_PATHS.includes(address.pathname)) {
      stream.destroy()
      return
    }
    sockets.handleUpgrade(request, stream, head, (socket) => {
      const claims = world.claims(address.searchParams.get('token'))
      const refusal = world.refusals.shift() ?? (claims ? undefined : TOKEN_REFUSED)
      if (refusal) socket.close(refusal, 'refused')
      else serveTask(socket, world, claims!.id)
    })
  })

  return {
    close() {
      for (const socket of sockets.clients) socket.terminate()
      sockets.close()
    },
  }
}

function serveTask(socket: WebSocket, world: World, userId: string): void {
  let task: LiveTask | null = null
  const remaining = (): number => Math.max(0, Math.round(MONTHLY_CREDIT_SECONDS - world.used(userId)))

  const postTo = (to: WebSocket, message: Message): void => {
    if (!world.silent && to.readyState === to.OPEN) to.send(JSON.stringify(message))
  }
  const post = (message: Message): void => postTo(socket, message)

  /** Answers an action, unless a test wants it late, different or not at all. */
  function answer(to: string, data: Record<string, unknown>, then?: () => void): void {
    const fault = world.socketFaults.find((one) => one.to === to)
    if (fault && --fault.times <= 0) world.socketFaults.splice(world.socketFaults.indexOf(fault), 1)
    const say = (): void => {
      if (!fault?.omit) post({ action: `${to}_response`, data: { ...data, ...fault?.data } })
      then?.()
    }
    if (fault?.delayMs) setTimeout(say, fault.delayMs)
    else say()
  }

  function begin(data: Record<string, unknown>): void {
    const launch = launches(world).get(String(data.launchToken))
    if (launch?.userId !== userId) {
      post({ action: 'error', msg: 'The launch has expired, please start again' })
      return
    }
    launches(world).delete(String(data.launchToken))
    const id = world.nextTaskId
    world.nextTaskId += 1
    task = new LiveTask(id, userId, data, remaining, postTo)
    task.socket = socket
    world.tasks.set(id, task)
    answer('start', {
      taskId: id,
      status: 'running',
      elapsedTime: 0,
      remainingTime: remaining(),
      speakerDiarizationEnabled: data.diarizationEnabled === true,
      resolvedPublicModelCode: launch.model,
      translationMode: data.translationMode ?? 'native',
    })
  }

  function resume(data: Record<string, unknown>): void {
    const known = world.tasks.get(Number(data.taskId))
    if (!known || known.userId !== userId) {
      post({ action: 'error', msg: 'The task no longer exists', reasonCode: 'task_deleted' })
      return
    }
    if (known.state === 'ended') {
      post({ action: 'error', msg: 'The task has already ended', reasonCode: 'task_already_completed' })
      return
    }
    known.attach(socket, data)
    answer('resume', {
      taskId: known.id,
      status: 'running',
      elapsedTime: Math.round(known.audioMs / 1000),
      remainingTime: remaining(),
      translationMode: data.translationMode ?? 'native',
    })
  }

  const actions: Record<string, (data: Record<string, unknown>) => void> = {
    ping: () => post({ action: 'pong' }),
    start: begin,
    resume,
    pause() {
      task?.pause()
      answer('pause', { taskId: task?.id ?? null, status: 'paused' }, () => socket.close(ORDERLY))
    },
    stop() {
      task?.end()
      answer('stop', { status: 'idle' }, () => socket.close(ORDERLY))
    },
  }

  socket.on('message', (raw: RawData, isBinary: boolean) => {
    const bytes = raw as Buffer
    if (isBinary) {
      world.usedSeconds.set(userId, world.used(userId) + bytes.length / BYTES_PER_SECOND)
      task?.hear(bytes)
      return
    }
    const message = parse(bytes.toString('utf8'))
    if (message) actions[message.action]?.((message.data ?? {}) as Record<string, unknown>)
  })
  socket.on('close', () => {
    if (task?.socket === socket) task.socket = null
  })
  socket.on('error', (error) => console.warn('[service] socket:', error.message))
}

function parse(text: string): Message | null {
  try {
    const value: unknown = JSON.parse(text)
    return value && typeof value === 'object' && 'action' in value ? (value as Message) : null
  } catch {
    return null // not a message of ours
  }
}
