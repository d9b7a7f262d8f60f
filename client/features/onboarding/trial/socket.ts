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
import { answerOr } from '@shared/util/time'
import { getCurrentWsBaseUrl } from '@/core/region'

const FRAME_SAMPLES = 8000
/** Two seconds of sound. */
const BACKLOG_LIMIT_BYTES = 64_000
const PAUSE_TIMEOUT_MS = 12_000

export interface TrialSocketListener {
  /** A failure in here counts as one of the socket. */
  onEvent(event: TrialEvent): void | Promise<void>
  onFailure(error: unknown): void
  /** The line is too slow for the sound. */
  onBacklog(): void
  onClose(): void
}

export interface TrialSocket {
  send(samples: Int16Array): void
  /** Asks the service to end, and waits for that: the last sentence still arrives. */
  pause(): Promise<void>
  /** The listener hears nothing after this. */
  close(): void
}

function parseEvent(text: string): TrialEvent | null {
  const message: unknown = JSON.parse(text)
  return TRIAL_EVENT_NAMES.includes(fieldsOf(message).event) ? v.parse(trialEvent, message) : null
}

export function openTrialSocket(
  { wsEndpoint, ticket }: OnboardingTrialLaunch,
  listener: TrialSocketListener,
): TrialSocket {
  const socket = new WebSocket(
    `${getCurrentWsBaseUrl()}/api${wsEndpoint}?ticket=${encodeURIComponent(ticket)}`,
  )
  let phase: 'connecting' | 'ready' | 'probed' | 'running' = 'connecting'
  let isClosed = false
  let reportClosed: () => void
  const closed = new Promise<void>((resolve) => (reportClosed = resolve))

  function close(): void {
    isClosed = true
    socket.close()
    reportClosed()
  }

  async function receive(text: string): Promise<void> {
    const event = parseEvent(text)
    if (!event || (event.event === 'ready' && phase !== 'connecting')) return
    if (event.event === 'ready' || event.event === 'running') phase = event.event
    await listener.onEvent(event)
  }

  function fail(error: unknown): void {
    if (isClosed) return
    close()
    listener.onFailure(error)
  }

  socket.addEventListener('message', ({ data }) => void (isClosed || receive(String(data)).catch(fail)))
  socket.addEventListener('error', () => fail(new Error('The connection failed')))
  socket.addEventListener('close', () => {
    if (isClosed) return
    close()
    listener.onClose()
  })

  return {
    send(samples) {
      if (socket.readyState !== WebSocket.OPEN || phase === 'probed') return
      if (socket.bufferedAmount > BACKLOG_LIMIT_BYTES) return listener.onBacklog()
      // The service starts on one frame, and takes no more until it says that it runs.
      const length = phase === 'running' ? samples.length : Math.min(samples.length, FRAME_SAMPLES)
      if (phase !== 'running') phase = 'probed'
      for (let at = 0; at < length; at += FRAME_SAMPLES) socket.send(samples.slice(at, at + FRAME_SAMPLES))
    },
    async pause() {
      if (socket.readyState === WebSocket.OPEN) {
        socket.send(TRIAL_PAUSE_COMMAND)
        await answerOr(PAUSE_TIMEOUT_MS, closed, undefined)
      }
      close()
    },
    close,
  }
}
