/*
 * Passes on what a task's recogniser produces. tellResult handles a sentence while it grows and
 * when it is final, for the client and, in a presentation, for the viewers, and there has final
 * translations spoken. tellSentence has to come after these, as it reads the finished sentence
 * from the task's transcript. A task without a connection still learns keywords and reaches its
 * viewers; only the messages to the client drop out.
 */
import { applyKeyword, keywordSnapshot, learnKeyword } from '../keywords'
import { tellViewers } from '../share/audience'
import { synthesize } from '../speech/synthesize'
import { creditOf } from '../usage/credit'
import type { World } from '../world'
import type { Result } from './recogniser'
import { type Keyword, keywordOf, type Turn } from './script'
import type { LiveTask } from './task'

const remainingOf = (world: World, { owner }: LiveTask): number => creditOf(world, owner).left

/** Tells the client a result, if one is there to hear it. */
export function tellResult(world: World, task: LiveTask, { action, data }: Result): void {
  // The credit goes into a copy, so the viewers below get the data without it.
  task.connection?.report({ action, data: { ...data, remainingTime: remainingOf(world, task) } })
  if (task.isPresentation) tellViewers(world, task, { action, data })
  if (action !== 'translation' || !data.sentenceEnd || !task.isPresentation) return
  // Not awaited, so results go on while speech is being made. A failure is only logged; the text
  // was passed on already.
  speakToAudience(world, task, data).catch((error: unknown) => console.error('[service] no speech:', error))
}

/** In a presentation the service speaks the translations that the presenter subscribed to. */
async function speakToAudience(world: World, task: LiveTask, translation: Result['data']): Promise<void> {
  const { sentenceId, segmentIndex, text, lang } = translation
  // A pair reads source-target, and what follows its first hyphen is compared: 'en-zh-TW' gives
  // 'zh-TW'.
  const transType = task.spokenPairs.find((pair) => pair.slice(pair.indexOf('-') + 1) === lang)
  if (!transType || task.mutedPairs.has(transType)) return
  const speech = await synthesize(world, { text, language: lang, ...task.voices.get(transType) })
  // The connection is looked up after the wait, so the speech goes to the one the task has by
  // then, if any.
  task.connection?.report({
    action: 'tts_audio',
    data: {
      ...speech,
      text,
      transType,
      sentenceRef: { sentenceId, segmentIndex },
      sentenceRefs: [{ $ref: '$.data.sentenceRef' }],
    },
  })
}

/** What else a finished sentence brings: its combined form, and what the service learned from it. */
export function tellSentence(world: World, task: LiveTask, turn: Turn): void {
  if (world.settings.transcripts) tellTranscript(world, task)
  // Comes before the sentence's own word is learned, so a word that is new in this sentence isn't
  // reported as applied to it.
  const applied = applyKeyword(world, task.id)
  if (applied) task.connection?.post({ action: 'keyword_applied', data: applied })
  const said = task.transcript.latest
  const keyword = said && keywordOf(turn, said.lang, [...said.translations.keys()][0])
  if (keyword) tellKeyword(world, task, keyword)
}

/** Learns a word that was heard in a task, and tells its client. */
export function tellKeyword(world: World, task: LiveTask, keyword: Keyword): void {
  const { userId } = task.owner
  if (!learnKeyword(world, userId, task.id, keyword)) return
  const assistantState = keywordSnapshot(world, userId, task.id)
  task.connection?.post({ action: 'keyword_added', data: { taskId: task.id, assistantState } })
}

function tellTranscript(world: World, task: LiveTask): void {
  const sentence = task.transcript.latest
  if (!sentence) return
  const { lang, text, startMs, translations } = sentence
  const part = (said: string, language: string) => ({
    text: said,
    lang: language,
    sentenceEnd: true,
    beginTime: startMs,
  })
  // In the order in which the map was filled; the first one names the pair in transType.
  const languageList = [...translations.keys()]
  task.connection?.report({
    action: 'transcript',
    data: {
      transType: `${lang}-${languageList[0]}`,
      remainingTime: remainingOf(world, task),
      result: {
        transcriptionResult: part(text, lang),
        translationResult: {
          languageList,
          translations: Object.fromEntries([...translations].map(([one, said]) => [one, part(said, one)])),
        },
      },
    },
  })
}
