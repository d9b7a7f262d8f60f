/*
 * Settles which keywords a task runs with in two steps: `prepareRuntimeContext` notes a candidate,
 * and `confirmRuntimeKeywords` ties it to a task id. In `preserve` mode the confirmed keywords of
 * the same task replace those in the given context.
 */
import { isSameId } from '@/core/account'
import type { AiContextData, KeywordResumeMode, TaskId } from '@/realtime/task'

type Keywords = Pick<AiContextData, 'keywords' | 'knowledgeBaseType'>

/** A reconnect that nobody asked for must not change the keywords that a task runs with. */
export function createRuntimeKeywords() {
  let candidate: Keywords | undefined
  let confirmed: { taskId: TaskId; keywords: Keywords } | undefined

  function prepareRuntimeContext(
    context: AiContextData | null,
    taskId: TaskId | null,
    mode: KeywordResumeMode,
  ): AiContextData | null {
    candidate =
      mode === 'preserve' && confirmed && isSameId(confirmed.taskId, taskId)
        ? confirmed.keywords
        : { keywords: context?.keywords ?? '', knowledgeBaseType: context?.knowledgeBaseType }
    // Spread last, the candidate replaces the keywords and the base type and leaves the other
    // fields as given.
    return context || candidate.keywords ? { ...context, ...candidate } : null
  }

  function confirmRuntimeKeywords(taskId: TaskId): void {
    if (candidate) confirmed = { taskId, keywords: candidate }
    candidate = undefined
  }

  function forget(): void {
    candidate = undefined
    confirmed = undefined
  }

  return { forget, exposed: { prepareRuntimeContext, confirmRuntimeKeywords } }
}
