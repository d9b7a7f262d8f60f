import { onScopeDispose, ref } from 'vue'
import type { EnterpriseSetupTask } from '@/kit'

/** Long enough to cross other rows on the way to the panel. */
const SWITCH_MS = 100
const LEAVE_MS = 250

export interface TaskPanelOptions {
  mayPreview(): boolean
  hasFocus(): boolean
}

/** The task whose panel is open: for good after a click, or for as long as the mouse rests on it. */
export function useTaskPanel({ mayPreview, hasFocus }: TaskPanelOptions) {
  const openTask = ref<EnterpriseSetupTask | null>(null)
  const isPreview = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The row under the mouse. Its panel opens once: not again after it was closed. */
  let hovered: EnterpriseSetupTask | undefined

  const stay = (): void => clearTimeout(timer)

  function show(task: EnterpriseSetupTask | null, asPreview = false): void {
    stay()
    openTask.value = task
    isPreview.value = asPreview
  }

  function hover(task: EnterpriseSetupTask, { pointerType, buttons }: PointerEvent): void {
    if (pointerType !== 'mouse' || buttons !== 0 || !mayPreview() || task === hovered) return
    hovered = task
    stay()
    if (openTask.value === null) show(task, true)
    else if (openTask.value !== task) timer = setTimeout(() => show(task, true), SWITCH_MS)
  }

  function leave({ pointerType }: PointerEvent): void {
    if (pointerType !== 'mouse') return
    hovered = undefined
    stay()
    if (isPreview.value) timer = setTimeout(() => hasFocus() || show(null), LEAVE_MS)
  }

  onScopeDispose(stay)
  return { openTask, isPreview, show, hover, leave, stay }
}
