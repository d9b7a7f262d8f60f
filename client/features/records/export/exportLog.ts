import { isAndroidApp, isIosApp } from '@/core/platform'

export type ExportLog = (event: string, facts?: object) => void

/** Writes what becomes of one export, each line with the time since it began. */
export function createExportLog(about: { taskId: number; content: string; format: string }): ExportLog {
  const startedAt = performance.now()
  const platform = isAndroidApp() ? 'android' : isIosApp() ? 'ios' : 'web'
  return (event, facts) => {
    const line = { ...about, platform, elapsedMs: Math.round(performance.now() - startedAt), ...facts }
    console[event.endsWith('failed') ? 'error' : 'info'](`[TaskDetailView] ${event}`, line)
  }
}
