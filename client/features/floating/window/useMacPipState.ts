import { computed, type MaybeRefOrGetter, toValue } from 'vue'
import { useTransRecordStore } from '@/realtime/task'
import type { MacPipState, PipTaskStatus } from '@shared/desktop/floatingWindow'
import { readPipSettings } from '../pipSettings'
import { useTaskEntries } from '../useTaskEntries'
import { viewerPipSource as viewer } from './viewerSource'

export interface MacPipOptions {
  isSupported: MaybeRefOrGetter<boolean>
  speakerLabelsSupported: MaybeRefOrGetter<boolean>
}

/** All that the floating window shows. `isActive` stands apart, so that asking for it builds no paragraphs. */
export function useMacPipState({ isSupported, speakerLabelsSupported }: MacPipOptions) {
  const task = useTransRecordStore()
  const taskEntries = useTaskEntries(speakerLabelsSupported)

  const taskStatus = computed<PipTaskStatus>(() => {
    // While a lost line is being replaced the button must offer Pause.
    if (!viewer.value) return task.canPause ? 'running' : task.taskStatus
    return toValue(viewer.value.active) ? 'running' : 'idle'
  })
  const isActive = computed(() => taskStatus.value !== 'idle')

  const macPipState = computed<MacPipState>(() => {
    const { textDisplayMode, fontSize, widgetOpacity } = readPipSettings()
    return {
      mode: viewer.value ? 'viewer' : 'host',
      translationActive: isActive.value,
      taskStatus: taskStatus.value,
      textDisplayMode,
      fontSize,
      widgetOpacity,
      // Plain records, which can cross to the shell. Whoever copies them also depends on each of their fields.
      entries: toValue(isSupported)
        ? toValue(viewer.value?.entries ?? taskEntries).map((entry) => ({ ...entry }))
        : [],
    }
  })

  return { isActive, macPipState }
}
