/**
 * Runs the task through an iPhone's broadcast extension. The extension captures the phone's own sound
 * and holds the connection; the page sends it commands and waits for the service's answers.
 */
import {
  iosBroadcastActive,
  iosBroadcastDeferredHandoff,
  iosBroadcastStartPending,
  useAudioStreamStore,
  phoneAudioPort,
} from '@/audio'
import { isIosApp } from '@/core/platform'
import { t, type MessageKey } from '@/locales'
import { ServiceRefusal, taskError, type TransError, TransErrorType } from '../notices/transError'
import { WsAction } from '@shared/service/socketActions'
import type { PhoneSession, PhoneTaskAudioPort } from '../task/phonePort'
import { followExtension, statusOf, type TaskSocket } from './events'
import {
  clearIosRealtimeSession,
  configureIosRealtimeSession,
  getIosRealtimeWebsocketUrl,
  probeIosRealtimeSession,
  RefusedByServiceError,
  sendIosRealtimeControl,
  waitForIosRealtimeAction,
} from './extension'
import { attempt } from './failures'

/**
 * Opening a session also waits for this word from the extension, with a limit of 5 seconds next to
 * the 15 seconds the service gets.
 */
const CONFIGURED = 'ios_app_audio_session_configured'
const CONFIGURED_LIMIT_MS = 5000
const START_LIMIT_MS = 15_000
const STOP_LIMIT_MS = 10_000

export interface MicrophoneChoice {
  restoreMicrophone?: boolean
  microphoneDeviceId?: string | null
}

/**
 * The three omitted members are not provided here, so whoever builds a full port has to add them.
 */
type ExtensionTask = Omit<PhoneTaskAudioPort, 'createClockSampler' | 'reconcileColdLaunch' | 'switchSource'>

export interface InternalAudio extends ExtensionTask {
  setActive(active: boolean): void
  /** Like `rollBack`, but tells when the microphone didn't come back. */
  restoreMicrophone(choice?: MicrophoneChoice): Promise<void>
  /** The service has confirmed the session, and neither side has ended it. */
  isSessionOpen(): boolean
  /** Whoever waits for the service's answer gets this instead. */
  giveUpWaiting(reason: Error): void
}

export const notRunning = (): Error =>
  taskError(TransErrorType.DEVICE_ERROR, 'uiText.iosAudioExtensionNotRunning')

/** What the service says is meant for the user. */
const refusal = (action: PhoneSession['action'], reason: string): TransError =>
  new ServiceRefusal(action === 'start' ? t('uiText.iosAudioStartFailed', { reason }) : reason)

/**
 * Three pieces of state steer everything. `isActive` says the extension carries the task,
 * `isSessionOpen` that the service has confirmed it, and `waiting` belongs to the newest command
 * that waits for an answer.
 */
export function createInternalAudio(): InternalAudio {
  let socket: TaskSocket | null = null
  let isActive = false
  let isSessionOpen = false
  // Never reset, so the extension is followed once per instance. The callbacks read the current
  // socket, flag and opening, which is why later sessions need no new subscription.
  let isFollowing = false
  let opening: Promise<void> | null = null
  /** Ends whatever the newest command waits for. */
  let waiting = new AbortController()

  // This is the source the user has chosen. `isActive` is set separately, so the two can differ
  // while a task changes over.
  const usesInternalAudio = (): boolean => isIosApp() && useAudioStreamStore().getAudioState.systemEnabled

  function giveUpWaiting(reason: Error): void {
    isSessionOpen = false
    waiting.abort(reason)
  }

  /** Each command takes the place of the one before. */
  function beginWaiting(): AbortController {
    // The abort comes before the replacement, so the older command fails with this reason and can
    // then see that `waiting` is no longer its own.
    waiting.abort(taskError(TransErrorType.STATE_ERROR, 'transRecord.operationTooFast'))
    waiting = new AbortController()
    return waiting
  }

  function follow(): void {
    if (isFollowing) return
    isFollowing = true
    followExtension({
      socket: () => socket,
      isWanted: () => isActive,
      opening: () => opening,
      onClose(close) {
        // The flag falls before the socket is told, so code reacting to the close already finds
        // the session shut. Pending waits are rejected last.
        isSessionOpen = false
        socket?.notifyConnectionClosed(close, getIosRealtimeWebsocketUrl())
        giveUpWaiting(taskError(TransErrorType.NETWORK_ERROR, 'transRecord.connectionFailed'))
      },
    })
  }

  async function waitForTask(action: PhoneSession['action'], signal: AbortSignal): Promise<void> {
    const isStart = action === 'start'
    const answer = isStart ? WsAction.START_RESPONSE : WsAction.RESUME_RESPONSE
    // Only `running` counts as success. A start answered with `queued` fails with a plain error
    // that names that status, a resume with a state error.
    const status = statusOf(await waitForIosRealtimeAction(answer, START_LIMIT_MS, signal))
    if (status === 'running') return
    if (!isStart) throw taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeTaskFailed')
    throw new Error(`the service answered the start with ${String(status ?? 'unknown')}`)
  }

  async function open(session: PhoneSession): Promise<void> {
    if (!iosBroadcastActive.value) throw notRunning()
    follow()
    isSessionOpen = false
    const own = beginWaiting()
    const { signal } = own
    try {
      // Both waits are set up before the configuration is sent, so a quick answer already finds
      // its waiter. The first failure rejects the whole group.
      await Promise.all([
        waitForIosRealtimeAction(CONFIGURED, CONFIGURED_LIMIT_MS, signal),
        waitForTask(session.action, signal),
        configureIosRealtimeSession(session, signal),
      ])
      isSessionOpen = true
    } catch (error) {
      // A session that nobody waits for any more would cost the user's time.
      if (waiting === own) {
        // `Promise.all` leaves the other waits pending after a failure, and this abort ends them.
        // When a newer command has taken over, both steps are skipped, because clearing would
        // remove the session that command is opening.
        own.abort(error)
        await clearIosRealtimeSession()
      }
      throw error instanceof RefusedByServiceError ? refusal(session.action, error.message) : error
    }
  }

  // Keeps the running opening where the extension's follower can read it. An older opening that
  // settles late must not wipe a newer one, hence the comparison.
  async function openSession(session: PhoneSession): Promise<void> {
    const own = open(session)
    opening = own
    try {
      await own
    } finally {
      if (opening === own) opening = null
    }
  }

  // Gives true only when the service answered `idle` through the extension. Without an open
  // session no stop is sent, and after a failure or timeout the result is false, so the caller
  // can't take the task as ended.
  async function stop(options?: object): Promise<boolean> {
    if (!isSessionOpen) {
      await clearIosRealtimeSession()
      return false
    }
    const own = beginWaiting()
    const { signal } = own
    try {
      const [answer] = await Promise.all([
        waitForIosRealtimeAction(WsAction.STOP_RESPONSE, STOP_LIMIT_MS, signal),
        sendIosRealtimeControl(WsAction.STOP, options),
      ])
      return statusOf(answer) === 'idle'
    } catch (error) {
      console.warn('[TransRecord] the extension did not confirm the stop:', error)
      return false
    } finally {
      // Ends the wait for the answer if sending failed first. After a normal answer it changes
      // nothing.
      own.abort()
      isSessionOpen = false
      await clearIosRealtimeSession()
    }
  }

  // `isActive` falls first, so events of the extension that arrive during the way back no longer
  // count as wanted.
  async function restoreMicrophone(choice: MicrophoneChoice = {}): Promise<void> {
    isActive = false
    giveUpWaiting(notRunning())
    // An earlier way back may have left neither source on.
    const isSilent = choice.restoreMicrophone && !useAudioStreamStore().getAudioState.microphoneEnabled
    try {
      // The broadcast is left out of this toggle because the `finally` block ends it, even when
      // the toggle throws. That error still reaches the caller, while a failure to end the
      // broadcast is only logged.
      if (usesInternalAudio() || isSilent) {
        await useAudioStreamStore().toggleSystem(false, { manageIosBroadcast: false, ...choice })
      }
    } finally {
      await attempt('ending the broadcast', () =>
        phoneAudioPort.finishIosBroadcast(t('audioSource.microphoneEnabled'), { waitForFinish: true }),
      )
      await clearIosRealtimeSession()
    }
  }

  return {
    attach(taskSocket) {
      socket = taskSocket
    },
    usesInternalAudio,
    isActive: () => isActive,
    setActive(active) {
      isActive = active
    },
    isBroadcasting: () => iosBroadcastActive.value,
    isSessionOpen: () => isSessionOpen,
    giveUpWaiting,
    // Gives true when no broadcast start is pending any more.
    async abortPendingStart() {
      // Whoever started it learns how it ended; here only its end counts.
      if (iosBroadcastDeferredHandoff.value)
        await attempt('the broadcast start', () => phoneAudioPort.abortIosBroadcastStart())
      return !iosBroadcastStartPending.value
    },
    async startBroadcastWhenNeeded() {
      if (usesInternalAudio() && !iosBroadcastActive.value) await phoneAudioPort.startIosBroadcast()
    },
    // The flag is cleared before the checks, so a throw for a missing broadcast can't leave an old
    // claim standing.
    resolveUsesExtension() {
      isActive = false
      if (!usesInternalAudio()) return false
      if (!iosBroadcastActive.value) throw notRunning()
      isActive = true
      return true
    },
    openSession,
    closeSession() {
      if (!isActive) return
      giveUpWaiting(notRunning())
      void clearIosRealtimeSession()
    },
    stop,
    // Waits for no answer and doesn't go through `beginWaiting`, so a command still waiting is not
    // cut short.
    pause: () => sendIosRealtimeControl(WsAction.PAUSE),
    send: sendIosRealtimeControl,
    restoreMicrophone,
    // `attempt` calls `restoreMicrophone` without a choice, so the source is toggled only while
    // the phone's own sound is still selected.
    async rollBack() {
      if (isActive || usesInternalAudio()) await attempt('going back to the microphone', restoreMicrophone)
    },
    forget() {
      // Read before the flags are cleared, otherwise an open or active session would no longer be
      // noticed here.
      const hasSession = isSessionOpen || isActive || iosBroadcastActive.value
      isActive = false
      giveUpWaiting(notRunning())
      if (hasSession) void clearIosRealtimeSession()
    },
    async finishBroadcast(message) {
      await attempt('ending the broadcast', () => phoneAudioPort.finishIosBroadcast(t(message as MessageKey)))
    },
    probe: probeIosRealtimeSession,
  }
}
