import { computed, type ComputedRef, nextTick, type Ref, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { usePhoneModeStore } from '@/features/call'
import { modelSupportsAiAssistant } from '@/realtime/catalogue'
import { useTransRecordStore } from '@/realtime/task'

const WIDGET_QUERY = 'widgetPanel'
const WIDGET_VALUE = 'assistants'

export interface Assistant {
  isShown: ComputedRef<boolean>
  isEnabled: ComputedRef<boolean>
  /** `activated` while it works for the running task. */
  displayState: ComputedRef<'activated' | 'normal'>
  /** No words beside the glyph while nothing runs. */
  isIconOnly: ComputedRef<boolean>
  isEditorOpen: Ref<boolean>
  press(): void
}

/** Where the AI assistant stands with the task: its models don't all know it. */
export function useAssistant(hasDesktopClass: boolean): Assistant {
  const auth = useAuthStore()
  const task = useTransRecordStore()
  const phoneMode = usePhoneModeStore()
  const route = useRoute()
  const router = useRouter()
  const isEditorOpen = ref(false)

  const isKnown = computed(() => modelSupportsAiAssistant(task.selectedModel))
  const isWorking = computed(() => task.taskStatus === 'running' || task.taskStatus === 'pausing')
  const isBeforeTask = computed(() => task.taskStatus === 'idle' || task.taskStatus === 'starting')

  function press(): void {
    if (isKnown.value || !isWorking.value) isEditorOpen.value = true
  }

  /** A phone's widget opens the client with this wish in its address. */
  async function grantWidgetWish(): Promise<void> {
    const isWished = (): boolean => auth.isAuthenticated && route.query[WIDGET_QUERY] === WIDGET_VALUE
    if (!isWished()) return
    await nextTick()
    if (!isWished()) return
    press()
    const { [WIDGET_QUERY]: _granted, ...query } = route.query
    await router.replace({ query })
  }
  watch(() => [route.query[WIDGET_QUERY], auth.isAuthenticated], grantWidgetWish, { immediate: true })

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
