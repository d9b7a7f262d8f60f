/** Puts the assistant behind the live task's ports. What the socket says is checked here. */
import { type GenericSchema, safeParse } from 'valibot'
import { keywordAddedEvent, keywordAppliedEvent, keywordAssistantSnapshot } from '@shared/service/assistant'
import { describeIssues } from '@shared/service/contract'
import { answerOr } from '@shared/util/time'
import { connectPort } from '@/core/port'
import { aiSettingsPort, keywordAssistantPort, personalizationPort } from '@/realtime/task'
import { useAiConfigStore } from './config/store'
import { useKeywordAssistantStore } from './live/store'
import { usePersonalizationStore } from './personalization/store'

/** A meeting doesn't wait for its keywords for long: late ones go out with the next resume. */
const TASK_WAITS_MS = 3000

function read<Data>(kind: string, schema: GenericSchema<unknown, Data>, data: unknown): Data | undefined {
  if (data === undefined || data === null) return undefined
  const { success, output, issues } = safeParse(schema, data)
  if (success) return output
  console.warn(`[KeywordAssistant] ${kind} ignored: invalid snapshot`, describeIssues(issues))
  return undefined
}

export function connectAssistant(): void {
  const config = useAiConfigStore()
  const keywords = useKeywordAssistantStore()
  const personalization = usePersonalizationStore()

  async function whenLoaded(): Promise<void> {
    const loads = [
      // A start or resume without a line says in its own words that it failed.
      config.ensureLoaded({ showError: false }),
      config.whenKeywordsSaved(),
      personalization.loading && personalization.refresh(),
    ]
    await answerOr(TASK_WAITS_MS, Promise.all(loads), undefined)
  }

  connectPort(aiSettingsPort, {
    aiAssistantEnabled: () => config.aiAssistantEnabled,
    aiKeywords: () => config.aiKeywords,
    context: () => config.context,
    enterpriseEnabled: () => config.enterpriseEnabled,
    enterpriseKeywords: () => config.enterpriseKeywords,
    enterpriseContext: () => config.enterpriseContext,
    whenLoaded,
  })
  connectPort(keywordAssistantPort, {
    taskId: () => keywords.taskId,
    prepareRuntimeContext: keywords.prepareRuntimeContext,
    confirmRuntimeKeywords: keywords.confirmRuntimeKeywords,
    prepareActivation: keywords.prepareActivation,
    activate: (taskId, data) => keywords.activate(taskId, read('response', keywordAssistantSnapshot, data)),
    suspend: keywords.suspend,
    endInteraction: keywords.endInteraction,
    receiveReady: (data, connectionId) =>
      keywords.receiveReady(read('ready', keywordAssistantSnapshot, data), connectionId),
    receiveAdded: (data) => keywords.receiveAdded(read('added', keywordAddedEvent, data)),
    receiveApplied: (data) => keywords.receiveApplied(read('applied', keywordAppliedEvent, data)),
  })
  connectPort(personalizationPort, {
    contextEnabled: () => personalization.contextEnabled,
    onTaskCompleted: personalization.onTaskCompleted,
  })
  // For the client's whole life: a task goes on, and its learning arrives, while other pages are shown.
  personalization.start()
}
