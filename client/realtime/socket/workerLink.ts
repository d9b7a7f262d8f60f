/*
 * Gives the shared worker transport the same shape as a link on this thread. Calls go straight to
 * the transport, while its events pass a filter and are sorted into open, text and close, with the
 * rest handed to onOtherEvent. The subscription starts on creation and lasts until unsubscribe is
 * called; end closes the connection but keeps it.
 */
import { realtimeObservation } from '@/core/diagnostics'
import { coreTransWorkerTransport as transport } from '../worker/transport'
import type { WorkerEvent } from '../worker/messages'
import type { LinkEvents, SocketLink } from './link'

/** The socket that the worker owns. All clients hear the worker; only the one that uses it listens. */
export function createWorkerLink(
  events: LinkEvents & { isInUse: () => boolean; onOtherEvent: (event: WorkerEvent) => void },
): SocketLink & { unsubscribe: () => void } {
  const unsubscribe = transport.subscribe((event) => {
    // Asked at every event, so a client can start or stop using the worker without subscribing
    // anew.
    if (!events.isInUse()) return
    if (event.type === 'open') events.onOpen()
    else if (event.type === 'message') events.onText(event.data)
    else if (event.type === 'close') events.onClose(event)
    else if (event.type === 'error') console.error('[WebSocket] connection error in the worker')
    else events.onOtherEvent(event)
  })

  function isCaptureExpected(): boolean | undefined {
    const { capture_expected: expected } = realtimeObservation.context()
    // Anything but a boolean becomes undefined, which keeps "not known" apart from "no sound
    // expected".
    return typeof expected === 'boolean' ? expected : undefined
  }

  return {
    connect: (url) => transport.connect(url),
    isOpen: () => transport.isOpen(),
    sendText: (text) => transport.sendText(text, isCaptureExpected()),
    sendBinary: (frame) => transport.sendBinary(frame),
    end: (reason) => transport.disconnect(reason),
    forceClose: (code, reason) => transport.forceClose(code, reason),
    bufferedAmount: () => transport.getBufferedAmount(),
    diagnosticState: () => transport.getUplinkDiagnosticState(),
    socket: () => null,
    unsubscribe,
  }
}
