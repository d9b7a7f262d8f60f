/**
 * An iPhone's broadcast extension holds the connection to the service while it captures the phone's own
 * sound. The page tells it what to say, and hears what the service answers.
 */
import { iosBroadcastActive } from '@/audio'
import {
  broadcastFailure,
  ensureIosAppAudioListeners,
  followStatus,
  iosAppAudio,
  type IosAppAudioPlugin,
  type IosRealtimeMessage,
  isRunning,
  onIosRealtimeEvent,
  readBroadcastStatus,
  sleepUnlessAborted,
  untilAborted,
} from '@/audio/phone/native'
import { t, type MessageKey } from '@/locales'
import { WsAction } from '@shared/service/socketActions'
import { currentSessionWsUrl } from '../line'
import type { PhoneSession } from '../task/phonePort'

const ANSWER_LIMIT_MS = 10_000
const PROBE_LIMIT_MS = 5000
const RETRY_MS = 250
const SIGNS_OF_LIFE: readonly string[] = [WsAction.PONG, WsAction.ASR, WsAction.TRANSLATION]

/** Holds the access token, like every socket address. */
let websocketUrl: string | null = null
export const getIosRealtimeWebsocketUrl = (): string | null => websocketUrl

function extension(): IosAppAudioPlugin {
  const plugin = iosAppAudio()
  if (!plugin) throw broadcastFailure('uiText.iosAudioUnsupported')
  return plugin
}

export async function configureIosRealtimeSession(session: PhoneSession, signal: AbortSignal): Promise<void> {
  const plugin = extension()
  if (!iosBroadcastActive.value && !isRunning(await readBroadcastStatus(plugin))) {
    throw broadcastFailure('uiText.iosAudioBroadcastNotStarted')
  }
  // The first answer may come at once.
  await ensureIosAppAudioListeners()
  signal.throwIfAborted()
  websocketUrl = currentSessionWsUrl(session.url)
  await plugin.configureRealtimeSession({
    ...(session.recording && { recording: session.recording }),
    websocketUrl,
    initialAction: session.action,
    payload: session.data,
  })
}

export async function sendIosRealtimeControl(action: string, payload?: object): Promise<void> {
  await extension().sendControl({ action, ...(payload && { payload }) })
}

/** Never rejects: it is the last step of ways out that must all be gone. */
export async function clearIosRealtimeSession(): Promise<void> {
  try {
    await iosAppAudio()?.clearRealtimeSession()
  } catch (error) {
    console.warn('[TransRecord] the extension did not forget its session:', error)
  }
}

/** The phone delivers the extension's messages while it is asked for its status; one bad answer is no end. */
async function keepMessagesComing(plugin: IosAppAudioPlugin, signal: AbortSignal): Promise<void> {
  while (!signal.aborted) {
    try {
      await followStatus(plugin, () => false, signal)
    } catch (error) {
      if (signal.aborted) return
      console.warn('[TransRecord] the extension does not answer:', error)
      await sleepUnlessAborted(RETRY_MS)
    }
  }
}

interface Hearing<T> {
  /** Undefined lets the message pass. What it throws ends the wait, too. */
  decide(message: IosRealtimeMessage): T | undefined
  limitMs: number
  atLimit(): T
  signal?: AbortSignal
}

async function hear<T>({ decide, limitMs, atLimit, signal }: Hearing<T>): Promise<T> {
  const polling = new AbortController()
  let stopListening = (): void => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  const answer = new Promise<T>((resolve, reject) => {
    const settle = (answerNow: () => T | undefined): void => {
      try {
        const decided = answerNow()
        if (decided !== undefined) resolve(decided)
      } catch (error) {
        reject(error)
      }
    }
    stopListening = onIosRealtimeEvent((message) => settle(() => decide(message)))
    timer = setTimeout(() => settle(atLimit), limitMs)
  })
  try {
    void keepMessagesComing(extension(), polling.signal)
    return await untilAborted(answer, signal)
  } finally {
    polling.abort()
    stopListening()
    clearTimeout(timer)
  }
}

/** The service's own words, in place of the answer. */
export class RefusedByServiceError extends Error {
  override readonly name = 'RefusedByServiceError'
}

const failureAbout = (key: MessageKey, action: string): Error =>
  Object.assign(broadcastFailure(key), { message: `${t(key)} (${action})` })

/** The first message with this action; an error of the service in its place rejects. */
export function waitForIosRealtimeAction(
  action: string,
  limitMs = ANSWER_LIMIT_MS,
  signal?: AbortSignal,
): Promise<IosRealtimeMessage> {
  return hear({
    limitMs,
    signal,
    decide(message) {
      if (message.action === action) return message
      if (message.action !== WsAction.ERROR) return undefined
      const { msg } = message
      throw typeof msg === 'string' && msg
        ? new RefusedByServiceError(msg)
        : failureAbout('uiText.iosAudioRequestFailed', action)
    },
    atLimit() {
      throw failureAbout('uiText.iosAudioResponseTimeout', action)
    },
  })
}

/** Whether the service still answers the extension. */
export async function probeIosRealtimeSession(signal: AbortSignal): Promise<boolean> {
  if (signal.aborted) return false
  await readBroadcastStatus(extension())
  if (signal.aborted) return false
  const isAlive = hear({
    limitMs: PROBE_LIMIT_MS,
    signal,
    decide: ({ action }) => SIGNS_OF_LIFE.includes(action) || undefined,
    atLimit: () => false,
  }).catch(() => false)
  // A phone that never takes the ping must not hold up the verdict.
  return await Promise.race([isAlive, sendIosRealtimeControl(WsAction.PING).then(() => isAlive)])
}
