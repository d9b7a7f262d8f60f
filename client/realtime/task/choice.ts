/** What the next task is to be, and the model that the running one got: languages, mode, model, script. */
import { toRef } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { normalizeModelCode } from '../catalogue/modelCodes'
import { refreshRealtimeCatalog } from '../catalogue/snapshot'
import { useTaskChineseScriptOverride } from '../selection/chineseScript'
import { createPanelSelection } from '../selection/panelSelection'
import { createResolvedModel } from '../selection/resolvedModel'
import type { TaskSession } from './session'

export function createTaskChoice({ task, workspace, userConfig, notices }: TaskSession) {
  // The selection and the model need each other. This one comes first and reaches the model only
  // through a callback, which must not run before the model below exists.
  const selection = createPanelSelection({
    userConfig,
    taskStatus: task.taskStatus,
    showWarning: (key, values) => void toast.warning(t(key, values)),
    showInfo: (key) => void toast.info(t(key)),
    clearPendingModelFallbackSwitchNotice: () => model.clearPendingModelFallbackSwitchNotice(),
  })
  const model = createResolvedModel({
    ...selection.state,
    saveTranslationMode: (mode) => {
      userConfig.config.global.translationMode = mode
    },
    // Asked anew at each call, so a choice that the person makes later counts too.
    hasUserChosenModel: () => userConfig.config.meta.userSelectedModel,
    refreshRealtimeCatalog,
    // Arrives as finished text and goes through the task's notices, while the selection hands over
    // keys that are translated here.
    showWarning: (message) => notices.show(message, 'warning'),
  })
  return {
    selection,
    model,
    // A function rather than a value, so it follows the selection as it changes.
    activeModel: () => normalizeModelCode(selection.effectiveModelCode.value),
    script: useTaskChineseScriptOverride(task.currentTaskId, toRef(workspace.accountId)),
  }
}

export type TaskChoice = ReturnType<typeof createTaskChoice>
