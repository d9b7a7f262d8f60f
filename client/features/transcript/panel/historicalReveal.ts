/** Tells once a task that translations came into view above the place being read. */
import { reportWebsocketDiagnostic } from '@/realtime/line'
import type { TaskId } from '@/realtime/task'
import type { HistoricalReveal } from '../viewport/useTranscriptViewport'

const REPORTED_TASKS = 3
const reported = new Set<number>()

export function reportHistoricalTargetReveal(
  taskId: TaskId | null,
  displayMode: 'translation-only' | 'split',
  details: HistoricalReveal,
): void {
  const id = Number(taskId)
  if (!Number.isSafeInteger(id) || id <= 0 || reported.has(id) || reported.size >= REPORTED_TASKS) return
  reported.add(id)
  reportWebsocketDiagnostic('transcript_history_target_reveal', {
    task_id: id,
    display_mode: displayMode,
    ...details,
  })
}
