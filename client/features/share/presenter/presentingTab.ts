import { watch } from 'vue'
import { meetingPort } from '@/core/meeting'
import { readTabText, removeTabText, writeTabMark } from '@/core/platform'
import { usePhoneModeStore } from '@/features/call'
import { useTransRecordStore } from '@/realtime/task'

const PRESENTING_KEY = 'rovuze_presenting'

/**
 * All tabs share the chosen mode. One that was loaded anew while it presented returns to presentation mode,
 * whatever another has chosen since: only there the unfinished presentation is offered.
 */
export function followPresentingTab(): void {
  const task = useTransRecordStore()
  const wasPresenting = readTabText(PRESENTING_KEY) !== null
  watch(
    () => task.speechShareModeEnabled && task.taskStatus !== 'idle',
    (presents) => (presents ? writeTabMark(PRESENTING_KEY, 'true') : removeTabText(PRESENTING_KEY)),
    { immediate: true },
  )
  if (!wasPresenting || meetingPort.isInMeeting()) return
  usePhoneModeStore().enabled = false
  task.setSpeechShareModeEnabled(true)
}
