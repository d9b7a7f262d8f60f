/*
 * Serves the assistant settings of a user and the verdicts on keywords that were learned in a
 * task. Keywords are stored as entries, but clients may also send and receive them as one text, so
 * parseKeywords and recordOf translate between the two. Most routes fetch the settings, change
 * them in place and answer with the whole record. Verdicts take a second path through judge, which
 * adds a snapshot of the task's keywords to that record.
 */
import * as calls from '../../../src/shared/service/assistant'
import { signedIn } from '../access'
import { serve, type CallTo, type DataFor, type HandlerFor } from '../contract'
import { text, type Answer, type AnyCall, type Routes } from '../http'
import {
  assistantOf,
  dropKeyword,
  judgeKeyword,
  keywordSnapshot,
  putKeywords,
  replaceKeyword,
  type AssistantSettings,
  type KeywordEntry,
  type Verdict,
} from '../keywords'
import { asMember } from '../organisation/rights'
import type { World } from '../world'

type Config = DataFor<typeof calls.getAiConfig>

const NO_SUCH_EVENT = 3001
/**
 * The spaces belong to the separator: "a=b" is one word without a translation.
 */
const SEPARATOR = ' = '

/**
 * The targetWord key is left out altogether when there is no translation, since spreading an empty
 * string adds nothing.
 */
const entryOf = ({ hotWord, targetWord }: Partial<calls.KeywordEntry>): KeywordEntry => {
  return {
    hotWord: text(hotWord),
    ...(text(targetWord) && { targetWord: text(targetWord) }),
    source: 'manual',
  }
}

/** Keywords as one text: entries divided by commas, a word and its translation by " = ". */
const parseKeywords = (list: string): KeywordEntry[] =>
  list
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)
    .map((item) => {
      // Only the first separator divides: "a = b = c" gives the word "a" and the translation "b =
      // c". An item such as "a = " was trimmed to "a =" before, holds no separator any more and
      // stays one word.
      const [hotWord, ...target] = item.split(SEPARATOR)
      return entryOf({ hotWord, targetWord: target.join(SEPARATOR) })
    })

/**
 * Keeps keywordEntries beside the text made from them. The text carries no source, so reading it
 * back makes each entry 'manual'.
 */
export const recordOf = (settings: AssistantSettings) => ({
  ...settings,
  keywords: settings.keywordEntries
    .map(({ hotWord, targetWord }) => (targetWord ? hotWord + SEPARATOR + targetWord : hotWord))
    .join(','),
})

/**
 * Changes only the fields that arrive with the right type. The checks are on type and not on
 * truth, because false and an empty text are values a user may choose.
 */
export function changeAssistant(
  settings: AssistantSettings,
  changes: CallTo<typeof calls.saveAiConfig>['body'],
): void {
  const { isActivated, keywordLearningEnabled, context, keywords } = changes
  if (typeof isActivated === 'boolean') settings.isActivated = isActivated
  if (typeof keywordLearningEnabled === 'boolean') settings.keywordLearningEnabled = keywordLearningEnabled
  if (typeof context === 'string') settings.context = context
  // The text replaces the whole list and is not merged into it. An empty text clears it, as
  // parseKeywords drops blank items.
  if (typeof keywords === 'string') settings.keywordEntries = parseKeywords(keywords)
}

/** The AI assistant: keywords and context of a user, what was learned of them, and their memory. */
export function assistantRoutes(world: World): Routes {
  // Nothing is written back after act, so act has to change the very object it is given. The
  // record is built afterwards and shows the new state.
  const changing = <Given extends AnyCall>(act: (settings: AssistantSettings, body: Given['body']) => void) =>
    signedIn<Given, Config>(world, (call, user) => {
      const settings = assistantOf(world, user.id)
      act(settings, call.body)
      return { data: recordOf(settings) }
    })

  // Applies a verdict on a learned keyword; one that judgeKeyword does not accept is answered with
  // a code and no data.
  function judge(userId: string, verdict: Verdict): Answer<Config> {
    if (!judgeKeyword(world, userId, verdict)) {
      return { code: NO_SUCH_EVENT, msg: 'This keyword was not learned in this task' }
    }
    // Taken after the verdict, so that the snapshot reflects it.
    const assistantState = keywordSnapshot(world, userId, verdict.taskId)
    return { data: { ...recordOf(assistantOf(world, userId)), assistantState } }
  }
  const judging = (status: Verdict['status']): HandlerFor<typeof calls.keepLearnedKeyword> =>
    signedIn(world, (call, user) =>
      judge(user.id, { taskId: Number(call.body.taskId), eventId: call.params.id, status }),
    )

  return serve(calls, {
    'GET /user/ai-config': changing(() => {}),
    'PATCH /user/ai-config': changing(changeAssistant),
    'POST /user/ai-config': signedIn(world, (call, user) => {
      // Makes the same change as PATCH but answers with true alone, not with the record.
      changeAssistant(assistantOf(world, user.id), call.body)
      return { data: true }
    }),
    'POST /user/ai-config/keywords': changing((settings, { entries }) =>
      putKeywords(settings, entries.map(entryOf)),
    ),
    'DELETE /user/ai-config/keywords': changing((settings, { originalHotWord }) =>
      dropKeyword(settings, text(originalHotWord)),
    ),
    'PUT /user/ai-config/keywords': signedIn(world, (call, user) => {
      const { originalHotWord, taskId, eventId } = call.body
      const settings = assistantOf(world, user.id)
      const entry = entryOf(call.body)
      // Has to come before judge, which reads the settings anew for its answer. The new wording
      // therefore stays even when the verdict is refused.
      replaceKeyword(settings, text(originalHotWord), entry)
      // With an event id the edit also counts as a verdict on the learned keyword; without one it
      // is a plain change to the list.
      return eventId
        ? judge(user.id, { taskId: Number(taskId), eventId: text(eventId), status: 'edited', keyword: entry })
        : { data: recordOf(settings) }
    }),
    'POST /user/ai-config/keyword-events/{id}/complete': judging('kept'),
    'POST /user/ai-config/keyword-events/{id}/undo': judging('undone'),
    'GET /enterprise/ai-config': asMember(world, (_call, { organisation }) => ({
      data: { keywords: organisation.keywords, context: organisation.context },
    })),
  })
}
