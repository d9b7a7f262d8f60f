/** One connection of the trial: sound goes up, events come down. */
import * as v from 'valibot'
import {
  type OnboardingTrialLaunch,
  TRIAL_EVENT_NAMES,
  TRIAL_PAUSE_COMMAND,
  type TrialEvent,
  trialEvent,
} from '@shared/service/onboarding'
import { fieldsOf } from '@shared/util/record'
import { plainTimers } from '@shared/util/timers'
import { getCurrentWsBaseUrl } from '@/core/region'
import { openServiceSocket } from '@/core/socket'
import { OnboardingTrialError } from '../service/errors'
import { type QuietLineOptions, watchQuietLine } from './quietLine'

const FRAME_SAMPLES = 8000
const BACKLOG_LIMIT_MS = 2000
const OPEN_WITHIN_MS = 8000
const PAUSE_TIMEOUT_MS = 12_000

export interface TrialSocketOptions {
  /** A failure in here ends the connection. */
  onEvent(event: TrialEvent): void | Promise<void>
  /** Whether the service answers within the time. */
  isReachable: QuietLineOptions['ask']
}

export interface TrialSocket {
  /** False when the line is too slow for the sound. */
  send(samples: Int16Array): boolean
  /** Asks the service to end. The last sentence still arrives. */
  pause(): void
  /** With the service's code, once the connection is over. Fails when it was lost. */
  ended: Promise<string>
}

function parseEvent(text: string): TrialEvent | null {
  const message: unknown = JSON.parse(text)
  return TRIAL_EVENT_NAMES.includes(fieldsOf(message).event) ? v.parse(trialEvent, message) : null
}

export function openTrialSocket(
  { wsEndpoint, ticket }: OnboardingTrialLaunch,
  { onEvent, isReachable }: TrialSocketOptions,
): TrialSocket {
  let phase: 'connecting' | 'ready' | 'probed' | 'running' | 'pausing' | 'ended' = 'connecting'
  let callOffPause: () => void = () => undefined
  let lastWord = 'trial_paused'
  let settle!: { resolve(code: string): void; reject(error: unknown): void }
  const ended = new Promise<string>((resolve, reject) => (settle = { resolve, reject }))

  const quiet = watchQuietLine({
    ask: isReachable,
    onLost: () => fail(new OnboardingTrialError('connection_lost')),
  })
  const line = openServiceSocket({
    url: `${getCurrentWsBaseUrl()}/api${wsEndpoint}?ticket=${encodeURIComponent(ticket)}`,
    timers: plainTimers,
    openWithinMs: OPEN_WITHIN_MS,
    ping: null,
    // How long a start may take is the service's decision.
    onOpen: quiet.hear,
    onText(text) {
      quiet.hear()
      receive(text).catch(fail)
    },
    onEnd({ wasClean }) {
      if (wasClean) end(phase === 'pausing' ? lastWord : 'trial_unavailable')
      else fail(new OnboardingTrialError('connection_lost'))
    },
  })

  function close(): void {
    phase = 'ended'
    callOffPause()
    quiet.stop()
    line.close()
  }

  function end(code: string): void {
    if (phase === 'ended') return
    close()
    settle.resolve(code)
  }

  /** Nobody waits for more than the end of a pause. */
  function fail(error: unknown): void {
    if (phase === 'pausing') return end(lastWord)
    if (phase === 'ended') return
    close()
    settle.reject(error)
  }

  async function receive(text: string): Promise<void> {
    const event = parseEvent(text)
    if (!event) return
    if (event.event === 'ready' || event.event === 'running') {
      if (phase === 'pausing' || (event.event === 'ready' && phase !== 'connecting')) return
      phase = event.event
    }
    await onEvent(event)
    if (event.event !== 'stopped') return
    lastWord = event.data.code || 'trial_unavailable'
    if (phase !== 'pausing') end(lastWord)
  }

  return {
    send(samples) {
      if (phase !== 'ready' && phase !== 'running') return true
      // The service starts on one frame, and takes no more until it says that it runs.
      const isProbe = phase === 'ready'
      const length = isProbe ? Math.min(samples.length, FRAME_SAMPLES) : samples.length
      if (isProbe) phase = 'probed'
      for (let at = 0; at < length; at += FRAME_SAMPLES) {
        if (!line.sendSound(samples.slice(at, at + FRAME_SAMPLES), BACKLOG_LIMIT_MS)) return false
      }
      return true
    },
    pause() {
      if (phase === 'ended') return
      phase = 'pausing'
      if (!line.sendText(TRIAL_PAUSE_COMMAND)) return end('trial_paused')
      callOffPause = plainTimers.after(PAUSE_TIMEOUT_MS, () => end('trial_paused'))
    },
    ended,
  }
}
