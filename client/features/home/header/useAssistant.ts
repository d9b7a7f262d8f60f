/*
 * Derives from the account, the task and phone mode whether the assistant is shown, how it looks
 * and whether a press opens its editor. The only state held here is the editor's open flag, one
 * for each call of the composable. A press on the control and a wish from the widget panel run the
 * same function, so both can be refused in the same way.
 */
import { computed, type ComputedRef, type Ref, ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { usePhoneModeStore } from '@/features/call'
import { modelSupportsAiAssistant } from '@/realtime/catalogue'
import { useTransRecordStore } from '@/realtime/task'
import { useWidgetPanel } from '../session/useWidgetPanel'

export interface Assistant {
  isShown: ComputedRef<boolean>
  isEnabled: ComputedRef<boolean>
  /** `activated` while it works for the running task. */
  displayState: ComputedRef<'activated' | 'normal'>
  /** No words beside the glyph while nothing runs. */
  isIconOnly: ComputedRef<boolean>
  /**
   * Nothing in here sets it back to false: closing is up to whoever holds the ref.
   */
  isEditorOpen: Ref<boolean>
  press(): void
}

/** Where the AI assistant stands with the task: its models don't all know it. */
export function useAssistant(hasDesktopClass: boolean): Assistant {
  const auth = useAuthStore()
  const task = useTransRecordStore()
  const phoneMode = usePhoneModeStore()
  const isEditorOpen = ref(false)

  const isKnown = computed(() => modelSupportsAiAssistant(task.selectedModel))
  // Pausing still counts as work, but starting and paused do not.
  const isWorking = computed(() => task.taskStatus === 'running' || task.taskStatus === 'pausing')
  const isBeforeTask = computed(() => task.taskStatus === 'idle' || task.taskStatus === 'starting')

  function press(): void {
    // Refuses only while a model without the assistant is working. When such a task is paused, a
    // press opens the editor even though `isShown` is false.
    if (isKnown.value || !isWorking.value) isEditorOpen.value = true
  }

  useWidgetPanel('assistants', press)

  return {
    isShown: computed(() => auth.isAuthenticated && (task.taskStatus === 'idle' || isKnown.value)),
    isEnabled: computed(() => task.aiAssistantEnabled),
    displayState: computed(() =>
      task.aiAssistantEnabled && isWorking.value && isKnown.value ? 'activated' : 'normal',
    ),
    isIconOnly: computed(
      () => hasDesktopClass && (phoneMode.enabled ? phoneMode.host?.stage !== 'live' : isBeforeTask.value),
    ),
    isEditorOpen,
    press,
  }
}
