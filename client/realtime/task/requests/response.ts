/** Reads the answers of the service to `start`, `pause` and `resume`; the rest of the task trusts them. */
import { fieldsOf } from '@shared/util/record'
import { parse } from 'valibot'
import { taskResponse } from '@shared/service/liveSocket'
import { errorTextOf } from '../../worker/serviceError'
import type { TaskId, TaskResponse } from '../types'

export function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}

const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)

export function taskIdOf(value: unknown): TaskId | null {
  return numberOf(value) ?? textOf(value) ?? null
}

/** Never fails: every field has its fallback. */
export const parseTaskResponse = (data: unknown): TaskResponse => parse(taskResponse, data)

/** What went wrong, in the service's own words, and its word for machines. */
export function parseServerError(error: unknown): { message: string; reasonCode?: string } {
  if (typeof error === 'string') return { message: error }
  const fields = fieldsOf(error)
  return {
    message: errorTextOf(fields) || (textOf(fields.message) ?? ''),
    reasonCode: textOf(fields.reasonCode),
  }
}
