/** The reports on tasks. No task begins before the first screen stands, so their code is loaded by the first. */
import type { AnalyticsUserId } from './events'
import { runReport } from './laterReports'
import type { TaskEndFacts, TaskStartFacts } from './taskAnalytics'

const taskAnalytics = () => import('./taskAnalytics')

export const trackTranslationTaskStarted = (userId: AnalyticsUserId, facts: TaskStartFacts): Promise<void> =>
  runReport(taskAnalytics, (part) => part.trackTranslationTaskStarted(userId, facts), undefined)

export const trackTranslationTaskCompleted = (facts: TaskEndFacts): Promise<void> =>
  runReport(taskAnalytics, (part) => part.trackTranslationTaskCompleted(facts), undefined)
