/**
 * The way to the service that a start, a resume and a change of server have in common: a launch, a
 * connection of their own, and one request on it.
 */
import type { SocketCloseEvent } from '@/core/events'
import { getClientInstanceId } from '@/core/credentials'
import { getCurrentWsBaseUrl } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import { getModelWsEndpoint } from '../../catalogue/modelInfo'
import { createRealtimeLaunchResolver } from '../../launch/launchResolver'
import { getSpeechShareOwnerWsBase } from '../../launch/ownerEndpoints'
import { taskError, TransErrorType } from '../../notices/transError'
import { WsAction } from '@shared/service/socketActions'
import type { TaskChoice } from '../choice'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { speechPort } from '../ports'
import type { TaskSession } from '../session'
import type { TaskSound } from '../sound/taskSound'
import type { TaskSpeech } from '../speech/taskSpeech'
import { createPhaseLimit } from '../status'
import type { TaskConnection } from './taskConnection'
import { createTaskMessages } from './taskMessages'

/** From the first try to connect until the task runs, its microphone included. */
const ANSWER_LIMIT_MS = 30_000
/** Made up here, as the service keeps the connection open. */
const NO_ANSWER: SocketCloseEvent = { code: 4005, reason: 'no_answer', wasClean: false }

/** Where the task's socket lives. The address carries the access token: it is never logged. */
export interface SocketAddress {
  /** Complete address of a presentation's owner; empty otherwise. */
  completeUrl: string
  base: string
  endpoint: string
  token: string | null
  locale: string
  accountId: number | string | null
}

export function buildSocketUrl(address: SocketAddress): string {
  const url = address.completeUrl || address.base + address.endpoint
  const query = `token=${address.token ?? ''}&lang=${address.locale}`
  const workspace = address.accountId === null ? '' : `&enterpriseAccountId=${address.accountId}`
  return `${url}${url.includes('?') ? '&' : '?'}${query}${workspace}`
}

export type RequestStep = 'connect' | 'send' | 'speech'

interface Request {
  action: 'start' | 'resume'
  /** Read when the connection stands. */
  data(): object
  /** Whether whoever asks still wants to go on. */
  owns(): boolean
  onStep?(step: RequestStep): void
}

export function createTaskRequest(
  session: TaskSession,
  choice: TaskChoice,
  connection: TaskConnection,
  { capture, pipeline, pipelineName, recording }: TaskSound,
  speech: TaskSpeech,
) {
  const { task, account } = session
  const { selection } = choice
  const { socket } = connection
  const limit = createPhaseLimit(task, session.timers)
  const { resolveRealtimeLaunchConfig } = createRealtimeLaunchResolver({
    ...selection,
    getClientInstanceId,
    isLineLost: connection.isLineLost,
    accountId: account.workspace.accountId,
    refreshSpeechShareTtsCatalog: (force) => speechPort.refreshSpeechShareTtsCatalog(force),
  })
  let asking = 0

  function socketUrl(): string {
    const isPresentation = selection.speechShareModeEnabled.value
    return buildSocketUrl({
      completeUrl: isPresentation ? selection.resolvedWsUrl.value : '',
      base: (isPresentation && getSpeechShareOwnerWsBase()) || getCurrentWsBaseUrl(),
      endpoint: selection.resolvedWsEndpoint.value || getModelWsEndpoint(selection.effectiveModelCode.value),
      token: account.auth.token,
      locale: getCurrentLocale(),
      accountId: account.workspace.accountId(),
    })
  }

  /** A service that answers pings but not the request would hold the task in this phase for ever. */
  function giveUpWaiting(): void {
    console.warn(`[TransRecord] still ${task.taskStatus.value}, giving up the connection`)
    connection.close(NO_ANSWER.reason)
    connection.treatAsClosed(NO_ANSWER)
  }

  async function askOnPhone({ action, data, onStep }: Request): Promise<true> {
    connection.registerHandlers()
    onStep?.('send')
    await phone.openSession({
      action,
      url: socketUrl(),
      data: data(),
      recording: recording.describeForPhone(action === 'resume'),
    })
    return true
  }

  async function askOnSocket({ action, data, owns, onStep }: Request): Promise<boolean> {
    limit.set(ANSWER_LIMIT_MS, giveUpWaiting)
    onStep?.('connect')
    const outcome = await connection.open(socketUrl())
    if (!owns()) {
      if (outcome === 'open') connection.close('abandoned')
      return false
    }
    if (outcome !== 'open') throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.connectionFailed')
    connection.registerHandlers()
    onStep?.('send')
    if (!socket.send(action === 'start' ? WsAction.START : WsAction.RESUME, data())) {
      const key = action === 'start' ? 'transRecord.startTaskFailed' : 'transRecord.resumeTaskFailed'
      throw taskError(TransErrorType.NETWORK_ERROR, key)
    }
    onStep?.('speech')
    speech.syncToOwner()
    return true
  }

  return {
    messages: createTaskMessages(session, choice, pipelineName),
    /** `owns` tells whether the answer is still wanted when it comes. */
    resolveLaunch: (owns: () => boolean, onStage?: (stage: string) => void) =>
      resolveRealtimeLaunchConfig(task.currentTaskId.value, onStage, owns),
    /** Decides who owns the next connection; only possible while none is open. */
    chooseTransport(): void {
      // A microphone that stays open goes on feeding the worker, also after a change of model.
      const isFed = socket.isWorkerTransportEnabled() && capture.isOpen()
      socket.setWorkerTransportEnabled(!phone.isActive() && (isFed || pipeline.isStableUplinkActive()))
    },
    /** Resolves when the request is out, on a phone when it is answered; with false when it was overtaken. */
    async ask(request: Request): Promise<boolean> {
      asking += 1
      try {
        return await (phone.isActive() ? askOnPhone(request) : askOnSocket(request))
      } finally {
        asking -= 1
      }
    },
    /** Somebody is on the way and will tell how it went. */
    isAsking: (): boolean => asking > 0,
  }
}
