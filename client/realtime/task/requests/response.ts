/** Reads the answers of the service to `start`, `pause` and `resume`; the rest of the task trusts them. */
import type { TaskId, TaskResponse } from '../types'

type Fields = Record<string, unknown>

export function fieldsOf(data: unknown): Fields {
  return typeof data === 'object' && data !== null ? (data as Fields) : {}
}

export function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}

const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)
const flagOf = (value: unknown) => (typeof value === 'boolean' ? value : undefined)

export function taskIdOf(value: unknown): TaskId | null {
  return numberOf(value) ?? textOf(value) ?? null
}

export function parseTaskResponse(data: unknown): TaskResponse {
  const fields = fieldsOf(data)
  return {
    taskId: taskIdOf(fields.taskId),
    status: textOf(fields.status) ?? null,
    elapsedTime: numberOf(fields.elapsedTime),
    remainingTime: numberOf(fields.remainingTime),
    paragraphSegmentationPolicy: fields.paragraphSegmentationPolicy,
    speakerDiarizationEnabled: flagOf(fields.speakerDiarizationEnabled),
    speakerDiarizationUnavailableReason: textOf(fields.speakerDiarizationUnavailableReason),
    resolvedPublicModelCode: textOf(fields.resolvedPublicModelCode),
    fallbackFrom: textOf(fields.fallbackFrom),
    translationMode: textOf(fields.translationMode),
    keywordAssistant: fields.keywordAssistant,
    audioDiagnosticsVersion: numberOf(fields.audioDiagnosticsVersion),
  }
}

/** What went wrong, in the service's own words, and its word for machines. */
export function parseServerError(error: unknown): { message: string; reasonCode?: string } {
  if (typeof error === 'string') return { message: error }
  const fields = fieldsOf(error)
  return {
    message: textOf(fields.msg) ?? textOf(fields.message) ?? '',
    reasonCode: textOf(fields.reasonCode),
  }
}
