/** How a stored task is called in lists and titles. */
import { getCurrentLocale } from '@/locales'

/** Status of a stored task. */
export const TransTaskStatus = { WAIT: 0, RUNNING: 1, COMPLETED: 2 } as const
export type TransTaskStatus = (typeof TransTaskStatus)[keyof typeof TransTaskStatus]

export interface TaskModeFields {
  readonly speechShareMode?: boolean | null
  readonly scenarioCode?: string | null
  readonly localMultiTargetMode?: boolean | null
  readonly modeCode?: string | null
}

export interface NamedTask extends TaskModeFields {
  readonly name?: string | null
  readonly useCustomName?: boolean | null
  /** ms since the epoch, or a date text. */
  readonly startTime?: number | string | null
  /** Stands for the start of a task that has none. */
  readonly createTime?: number | string | null
}

/** The words are the same in every interface language. */
export function getTaskModeNameSuffix(task: TaskModeFields): string {
  if (task.speechShareMode || task.scenarioCode === 'speech_share') return 'Speech'
  if (task.scenarioCode === 'call_link') return 'Phone'
  if (task.localMultiTargetMode || task.modeCode === 'multi_target') return 'Multi'
  return task.modeCode === 'one_way' ? 'One-way' : ''
}

export function getTaskDisplayName(task: NamedTask): string {
  if (task.useCustomName && task.name) return task.name
  const suffix = getTaskModeNameSuffix(task)
  return [formatStartTime(task.startTime || task.createTime), suffix].filter(Boolean).join(' · ')
}

function formatStartTime(value: NamedTask['startTime']): string {
  const time = new Date(value ?? Number.NaN)
  if (Number.isNaN(time.getTime())) return ''
  const text = time.toLocaleString(getCurrentLocale(), {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  })
  return text.replaceAll('/', '.')
}
