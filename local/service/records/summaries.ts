/** The summaries that were written, and the calls that read them. */
import * as detailCalls from '../../../src/shared/service/recordDetail'
import * as recordCalls from '../../../src/shared/service/records'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type Routes } from '../http'
import type { World } from '../world'
import { invalid, meetingFor, ofRecord, ownerOf } from './access'
import { ofGrant } from './grants'
import type { Meeting } from './meetings'
import { writeSummary } from './summaryText'

const WRITTEN = 2

interface Summary {
  id: number
  taskId: number
  lang: string
  aiResult: string
}

/**
 * Callers push to this array and splice it in place, so each call must hand back the same array,
 * not a copy.
 */
const allSummaries = (world: World): Summary[] => world.area('record summaries', () => [])

/**
 * The result is a new array that holds the stored objects themselves. `storeSummary` counts on
 * that when it changes a text through it.
 */
export const summariesOf = (world: World, taskId: number): Summary[] =>
  allSummaries(world).filter((one) => one.taskId === taskId)

/**
 * Keeps one summary for a task and language: a second one replaces the text and leaves the id as
 * it was.
 */
export function storeSummary(world: World, taskId: number, lang: string, aiResult: string): void {
  const known = summariesOf(world, taskId).find((one) => one.lang === lang)
  const all = allSummaries(world)
  // Otherwise the new id is one above that of the last entry: 1 in an empty list, 6 after an entry
  // with id 5.
  if (known) known.aiResult = aiResult
  else all.push({ id: (all.at(-1)?.id ?? 0) + 1, taskId, lang, aiResult })
}

export function removeSummaries(world: World, taskId: number): void {
  const all = allSummaries(world)
  // The loop runs over the filtered copy, so taking entries out of the full list can't make it
  // skip one.
  for (const summary of summariesOf(world, taskId)) all.splice(all.indexOf(summary), 1)
}

/** An audience cannot ask for a summary: it gets one in each of the presentation's languages. */
export function summariesForAudience(world: World, meeting: Meeting): Summary[] {
  const written = new Set(summariesOf(world, meeting.id).map(({ lang }) => lang))
  const missing = meeting.targets.filter((lang) => !written.has(lang))
  // While the presentation runs, or when nothing was said in it, the audience gets just what is
  // stored already.
  if (meeting.endedAt && meeting.sentences().length > 0) {
    // A stored text is left alone, even if sentences were corrected since. With targets `de` and
    // `fr` and a stored `de`, this writes `fr`.
    for (const lang of missing) storeSummary(world, meeting.id, lang, writeSummary(world, meeting, lang))
  }
  return summariesOf(world, meeting.id)
}

const answerWith = (summary: Summary | undefined) => ({
  data: summary ? { id: summary.id, aiStatus: WRITTEN, aiResult: summary.aiResult } : null,
})

export const summaryRoutes = (world: World): Routes =>
  serve(
    { ...recordCalls, ...detailCalls },
    {
      'GET /trans_task_analysis/getByLang': signedIn(world, (call, user) => {
        const found = meetingFor(world, ownerOf(call, user), Number(call.query.get('taskId')))
        if ('code' in found) return found
        return answerWith(summariesOf(world, found.id).find(({ lang }) => lang === call.query.get('tgtLang')))
      }),
      'GET /trans_task_analysis/{id}': signedIn(world, (call, user) => {
        const summary = allSummaries(world).find(({ id }) => id === Number(call.params.id))
        // The right to read a summary hangs on its task. An id that matches no summary is looked
        // up as task 0, so the refusal comes from `meetingFor` as well.
        const found = meetingFor(world, ownerOf(call, user), summary?.taskId ?? 0)
        return 'code' in found ? found : answerWith(summary)
      }),
      'POST /speech_share/records/host/{id}/summary/{lang}': ofRecord(world, (meeting, { params }) => {
        if (meeting.sentences().length === 0) return invalid('There is nothing to summarise')
        // Writes the text anew on each call, unlike the audience's route, which keeps what it
        // finds.
        storeSummary(world, meeting.id, text(params.lang), writeSummary(world, meeting, text(params.lang)))
        return { data: true }
      }),
      'GET /speech_share/records/{grantId}/analysis': ofGrant(world, (meeting, _grant, { query }) =>
        answerWith(summariesForAudience(world, meeting).find(({ lang }) => lang === query.get('tgtLang'))),
      ),
      'GET /speech_share/records/{grantId}/analysis-languages': ofGrant(world, (meeting) => ({
        data: summariesForAudience(world, meeting).map(({ lang }) => ({
          lang,
          supported: true,
          hasAiResult: true,
        })),
      })),
    },
  )
