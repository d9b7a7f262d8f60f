/*
 * Makes the shared worker transport look like any other link. Calls pass straight through to it,
 * while its events are sorted onto the link's callbacks and whatever isn't about the socket goes
 * to onOtherEvent. The subscription lasts from creation until unsubscribe, across connections.
 */
import { realtimeObservation } from '@/core/diagnostics'
import { captionLatencyProbe } from '../diagnostics/captionLatency'
import { coreTransWorkerTransport as transport } from './workerTransport'
import type { PingRecord } from '@/core/socket'
import type { WorkerEvent } from '../worker/workerMessages'
import type { LinkEvents, SocketLink } from './link'

/** The worker's clock began at another moment. */
function toPageTime({ at, record }: Extract<WorkerEvent, { type: 'pings' }>): PingRecord {
  // Takes the worker's reading as the same moment as now. With at 500 and 2000 on this clock,
  // later is 1500, and a ping sent at 450 becomes 1950. The message's travel time is part of the
  // shift.
  const later = performance.now() - at
  const shift = (time: number | null): number | null => (time === null ? null : time + later)
  return {
    ...record,
    lastSentAt: shift(record.lastSentAt),
    lastAnswerAt: shift(record.lastAnswerAt),
    askedAt: shift(record.askedAt),
  }
}

/** The socket that the worker owns. All clients hear the worker; only the one that uses it listens. */
export function createWorkerLink(
  events: LinkEvents & { isInUse: () => boolean; onOtherEvent: (event: WorkerEvent) => void },
): SocketLink & { describePage: () => void; unsubscribe: () => void } {
  const unsubscribe = transport.subscribe((event) => {
    if (!events.isInUse()) return
    if (event.type === 'open') events.onOpen()
    else if (event.type === 'message') events.onText(event.data)
    else if (event.type === 'pings') events.onPings(toPageTime(event))
    else if (event.type === 'silence') events.onSilence()
    else if (event.type === 'close') events.onClose(event)
    else if (event.type === 'error') console.error('[WebSocket] connection error in the worker')
    else events.onOtherEvent(event)
  })

  // Only an explicit false says no; a context without the field counts as expected.
  const isCaptureExpected = (): boolean => realtimeObservation.context().capture_expected !== false

  return {
    connect: (url) => transport.connect(url),
    isOpen: () => transport.isOpen(),
    sendText: (text) => transport.sendText(text),
    sendBinary: (frame) => transport.sendBinary(frame),
    end: (reason) => transport.disconnect(reason),
    bufferedAmount: () => transport.getBufferedAmount(),
    diagnosticState: () => transport.getUplinkDiagnosticState(),
    // The socket lives in the worker, so there is no object to show here.
    socket: () => null,
    /** What the worker's own reports say about the page. */
    describePage: () => transport.describePage(isCaptureExpected(), captionLatencyProbe.snapshot()),
    unsubscribe,
  }
}
