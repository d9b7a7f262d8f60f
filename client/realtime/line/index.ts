/**
 * The live line: sound to the service, and the service's messages back. One socket client serves the task,
 * a presentation's viewer and the AI summary.
 *
 * - `page/useWebsocket` is that client. Its socket lives on the page (`directLink`) or, for most tasks, in a
 *   worker (`workerLink`); `dispatcher` brings each message to its handler.
 * - `worker/` runs in the worker, which takes frames straight from the microphone's worklet. `workerMessages`
 *   lists what it and the page tell each other.
 * - `page/audioUplink` takes the frames that no worker carries.
 * - `queue/` serves both: the pace of sending, and the gate that says what becomes of speech.
 * - `diagnostics/` only reports. Sound and text flow without it.
 *
 * `worker/` and `queue/` are loaded in the worker too, so they import nothing that needs a page.
 */
export { captionLatencyProbe } from './diagnostics/captionLatency'
export {
  describeWebsocketCloseEvent,
  describeWebsocketDiagnosticError,
  reportWebsocketDiagnostic,
} from './diagnostics/websocketReports'
export { CLOSE_TOKEN_REJECTED, PING_INTERVAL_MS, WsCloseEventCode } from './lineRules'
export { createAudioUplink } from './page/audioUplink'
export type { UplinkSocket } from './page/audioUplink'
export type { MessageHandler } from './page/dispatcher'
export { currentSessionWsUrl } from './page/socketSession'
export { uplinkHealth } from './page/uplinkHealth'
export { useWebsocket } from './page/useWebsocket'
export type { WebsocketClient } from './page/useWebsocket'
export { coreTransWorkerTransport } from './page/workerTransport'
export type { SpeechGate } from './queue/gate'
export { createUplinkHealth } from './queue/health'
export { UPLINK_PACING } from './queue/pacing'
export { errorTextOf, saysNoResponse } from './serviceMessages'
