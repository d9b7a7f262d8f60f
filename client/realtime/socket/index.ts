export { captionLatencyProbe } from '../uplink'
export {
  createClientConnectionId,
  createWebsocketConnectionDiagnostics,
  getWsEndpointPath,
} from './diagnostics/connection'
export { createTaskLifecycleObserver } from './diagnostics/lifecycleObserver'
export type { TaskLifecycleObserver, TaskLifecycleOptions } from './diagnostics/lifecycleObserver'
export { TASK_LIFECYCLE_CONTEXT_KEYS, TASK_LIFECYCLE_STAGES } from './diagnostics/lifecycleRecord'
export type {
  TaskLifecycleOperation,
  TaskLifecycleOutcome,
  TaskLifecycleStage,
} from './diagnostics/lifecycleRecord'
export { createWebsocketNetworkProbe } from './diagnostics/networkProbe'
export { createNetworkRecoveryProbe } from './diagnostics/networkRecovery'
export type { NetworkChange, NetworkRecoveryOptions, RecoveryPhase } from './diagnostics/networkRecovery'
export { watchNetworkStatus } from './diagnostics/networkStatus'
export {
  clearWebsocketDiagnosticContext,
  describeWebsocketCloseEvent,
  describeWebsocketDiagnosticError,
  reportWebsocketDiagnostic,
  setWebsocketDiagnosticContext,
} from './diagnostics/reports'
export { reportUplinkEvidence } from './diagnostics/uplinkEvidence'
export type { UplinkEvidenceFields } from './diagnostics/uplinkEvidence'
export { PING_INTERVAL_MS } from './lineRules'
export type { MessageHandler } from './dispatcher'
export { phoneFailurePort } from './ports'
export type { PhoneFailurePort } from './ports'
export { CLOSE_TOKEN_REJECTED, STRUCTURED_ERROR_REASON_CODES, WsAction, WsCloseEventCode } from './protocol'
export type { WsMessage } from './protocol'
export { currentSessionWsUrl, recoverSessionFromWs } from './session'
export { useWebsocket } from './useWebsocket'
export type { WebsocketClient, WebsocketOptions } from './useWebsocket'
