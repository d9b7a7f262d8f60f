/**
 * The way to the service that a start, a resume and a change of server have in common: a launch, a
 * connection of their own, and one request on it.
 */
import type { SocketCloseEvent } from '@/core/events'
import type { Timers } from '@shared/util/timers'
import { TransErrorType, taskError } from '../feedback/errors'
import type { TaskLaunch } from '../requests/messages'
import { createPhaseLimit } from './phaseLimit'
import type { PhoneSession, PhoneTaskAudioPort } from '../phone'
import type { TaskState } from '../state'
import type { TaskConnection } from './connection'

/** From the first try to connect until the task runs, its microphone included. */
const ANSWER_LIMIT_MS = 30_000
/** Made up here, as the service keeps the connection open. */
const NO_ANSWER: SocketCloseEvent = { code: 4005, reason: 'no_answer', wasClean: false }

export type LinkStep = 'connect' | 'send' | 'speech'

export interface TaskRequest {
  action: 'start' | 'resume'
  /** Read when the connection stands. */
  data(): object
  /** Whether whoever asks still wants to go on. */
  owns(): boolean
  onStep?(step: LinkStep): void
}

export interface ServiceLinkOptions {
  task: TaskState
  timers: Timers
  connection: TaskConnection
  phone: PhoneTaskAudioPort
  /** `owns` tells whether the answer is still wanted when it comes. */
  resolveLaunch(owns: () => boolean, onStage?: (stage: string) => void): Promise<TaskLaunch>
  freezeCapturePipeline(publicModelCode: string): Promise<unknown>
  /** Decides who owns the next connection; only possible while none is open. */
  chooseTransport(): void
  getWsUrl(): string
  setupWsEventHandlers(): void
  send(action: TaskRequest['action'], data: object): boolean
  phoneRecording(isResuming: boolean): PhoneSession['recording']
  /** Tells the service which voices to use, when it is the one that speaks. */
  syncSpeech(): void
  treatAsClosed(close: SocketCloseEvent): void
}

export interface ServiceLink extends Pick<
  ServiceLinkOptions,
  'resolveLaunch' | 'freezeCapturePipeline' | 'chooseTransport'
> {
  /** Resolves when the request is out, on a phone when it is answered; with false when it was overtaken. */
  ask(request: TaskRequest): Promise<boolean>
  /** Somebody is on the way and will tell how it went. */
  isAsking(): boolean
}

export function createServiceLink(options: ServiceLinkOptions): ServiceLink {
  const { task, connection, phone } = options
  const limit = createPhaseLimit(task, options.timers)
  let asking = 0

  /** A service that answers pings but not the request would hold the task in this phase for ever. */
  function giveUpWaiting(): void {
    console.warn(`[TransRecord] still ${task.taskStatus.value}, giving up the connection`)
    connection.close(NO_ANSWER.reason)
    options.treatAsClosed(NO_ANSWER)
  }

  async function askOnPhone({ action, data, onStep }: TaskRequest): Promise<true> {
    options.setupWsEventHandlers()
    onStep?.('send')
    const recording = options.phoneRecording(action === 'resume')
    await phone.openSession({ action, url: options.getWsUrl(), data: data(), recording })
    return true
  }

  async function askOnSocket({ action, data, owns, onStep }: TaskRequest): Promise<boolean> {
    limit.set(ANSWER_LIMIT_MS, giveUpWaiting)
    onStep?.('connect')
    const outcome = await connection.open(options.getWsUrl())
    if (!owns()) {
      if (outcome === 'open') connection.close('abandoned')
      return false
    }
    if (outcome !== 'open') throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.connectionFailed')
    options.setupWsEventHandlers()
    onStep?.('send')
    if (!options.send(action, data())) {
      const key = action === 'start' ? 'transRecord.startTaskFailed' : 'transRecord.resumeTaskFailed'
      throw taskError(TransErrorType.NETWORK_ERROR, key)
    }
    onStep?.('speech')
    options.syncSpeech()
    return true
  }

  return {
    resolveLaunch: options.resolveLaunch,
    freezeCapturePipeline: options.freezeCapturePipeline,
    chooseTransport: options.chooseTransport,
    isAsking: () => asking > 0,
    async ask(request) {
      asking += 1
      try {
        return await (phone.isActive() ? askOnPhone(request) : askOnSocket(request))
      } finally {
        asking -= 1
      }
    },
  }
}
