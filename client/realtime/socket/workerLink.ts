import { realtimeObservation } from '@/core/diagnostics'
import { coreTransWorkerTransport as transport } from '../worker'
import type { WorkerEvent } from '../worker'
import type { LinkEvents, SocketLink } from './link'

/** The socket that the worker owns. All clients hear the worker; only the one that uses it listens. */
export function createWorkerLink(
  events: LinkEvents & { isInUse: () => boolean; onOtherNews: (news: WorkerEvent) => void },
): SocketLink & { unsubscribe: () => void } {
  const unsubscribe = transport.subscribe((news) => {
    if (!events.isInUse()) return
    if (news.type === 'open') events.onOpen()
    else if (news.type === 'message') events.onText(news.data)
    else if (news.type === 'close') events.onClose(news)
    else if (news.type === 'error') console.error('[WebSocket] connection error in the worker')
    else events.onOtherNews(news)
  })

  function isCaptureExpected(): boolean | undefined {
    const { capture_expected: expected } = realtimeObservation.context()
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
