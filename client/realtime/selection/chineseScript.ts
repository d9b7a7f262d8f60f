/** The Chinese script chosen for the current task only. Without a choice the user's setting holds. */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { type ChineseScript, saveChineseScript } from '@shared/service/task'
import { callService } from '@/core/http'

export type { ChineseScript }

type TaskId = number | string

/** Saves the choice with the task, in the workspace that the task runs in. Falsy for a refusal. */
function saveTaskChineseScript(
  taskId: TaskId,
  chineseScript: ChineseScript,
  accountContextSnapshot: string | number | null,
): Promise<unknown> {
  return callService(
    saveChineseScript,
    { path: { id: taskId }, body: { chineseScript } },
    { accountContextSnapshot, showError: false },
  )
}

export function useTaskChineseScriptOverride(
  currentTaskId: Readonly<Ref<TaskId | null>>,
  accountContextId: Readonly<Ref<string | number | null>>,
  saveScript: typeof saveTaskChineseScript = saveTaskChineseScript,
) {
  const override = ref<ChineseScript | null>(null)
  const savingTaskId = shallowRef<TaskId | null>(null)

  // A choice made before the task exists stays when its first id arrives: it went out with `start`.
  watch(
    currentTaskId,
    (_, previous) => {
      if (previous !== null) override.value = null
    },
    { flush: 'sync' },
  )

  /** False when the choice wasn't applied: one is being saved already, or the task changed meanwhile. */
  async function setScript(script: ChineseScript): Promise<boolean> {
    const taskId = currentTaskId.value
    if (taskId === null) {
      override.value = script
      return true
    }
    if (savingTaskId.value === taskId) return false
    savingTaskId.value = taskId
    const isSameTask = (): boolean => currentTaskId.value === taskId
    try {
      const saved = await saveScript(taskId, script, accountContextId.value)
      if (!isSameTask()) return false
      if (!saved) throw new Error('Task script update failed')
      override.value = script
      return true
    } catch (error) {
      if (!isSameTask()) return false
      throw error
    } finally {
      if (savingTaskId.value === taskId) savingTaskId.value = null
    }
  }

  return {
    override,
    setScript,
    saving: computed(() => savingTaskId.value !== null && savingTaskId.value === currentTaskId.value),
  }
}
