/** The shapes that the diagnostics of this folder share with their callers. */

export type DiagnosticFields = Record<string, unknown>

/** One custom event of the monitoring service. `value` is always 1. */
export interface MonitoringEvent {
  name: string
  type: string
  group: string
  value: number | string
  properties: DiagnosticFields
}

export interface ArmsIdentity {
  userName?: string | null
  platform?: string | null
  version?: string | null
  properties?: DiagnosticFields
}

export interface MonitoringEventKind {
  type?: string
  group?: string
}

/** The handle of a multi-step operation whose end leaves one evidence record. */
export interface DiagnosticOperation {
  readonly id: string
  mark(stage: string): void
  /** Runs once; later calls do nothing. */
  finish(outcome: string, error?: unknown, fields?: DiagnosticFields): void
}

export type RealtimeStage = 'capture' | 'output' | 'uplink' | 'received' | 'applied' | 'rendered'

export type ObservationCause = 'user' | 'system' | 'automatic'

/** What the caller knows about the running task when the observer asks. */
export interface ObservationContext {
  /** Region, user and workspace; a change resets the observer. Never reported. */
  owner?: string
  task_id?: number | string | null
  region?: string
  platform?: string | null
  product_version?: string | null
  web_build?: string | null
  native_build?: string | null
  client_connection_id?: string | null
  arms_session_id?: string | null
  posthog_session_id?: string | null
  audio_source?: string
  pipeline_owner?: string
  task_status?: string
  capture_expected?: boolean
  page_hidden?: boolean
  is_online?: boolean
}

export interface RealtimeObserver {
  configure(provider: () => ObservationContext, emit: (record: DiagnosticFields) => void): void
  context(): DiagnosticFields
  begin(operation: string, attemptId?: string): string | undefined
  finish(attemptId: string | undefined, outcome: string): void
  ensureResumeAttempt(): string | undefined
  note(step: string, state: string, cause?: ObservationCause): void
  progress(stage: RealtimeStage): void
  tick(): void
  externalProgress(snapshot: unknown): void
  reset(): void
}

/** The part of a request's options that its diagnostics read; the HTTP client's own options fit. */
export interface DiagnosticRequest {
  url?: string
  baseURL?: string
  method?: string
  timeout?: number
  data?: unknown
  onDownloadProgress?(event: { loaded: number; total?: number }): void
}
