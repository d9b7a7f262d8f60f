import { applyKeyword, keywordSnapshot, learnKeyword } from '../keywords'
import { toneMp3 } from '../sound'
import { purseOf, type World } from '../world'
import type { Result } from './recogniser'
import type { Turn } from './script'
import type { LiveTask } from './task'

export function remainingTime(world: World, purse: string): number {
  return Math.max(0, Math.round(world.settings.creditSeconds - world.used(purse)))
}

const remainingOf = (world: World, { owner }: LiveTask): number =>
  remainingTime(world, purseOf(owner.userId, owner.workspace))

/** Tells the client a result, if one is there to hear it. */
export function tellResult(world: World, task: LiveTask, { action, data }: Result): void {
  task.connection?.report({ action, data: { ...data, remainingTime: remainingOf(world, task) } })
  if (action === 'translation' && data.sentenceEnd && task.isPresentation) speakToAudience(task, data)
}

/** Short, since nobody listens to it for long. */
const spokenMs = (text: string): number => Math.min(2000, 200 + text.length * 20)

export const synthesize = (text: string) => ({
  audioDataBase64: toneMp3(spokenMs(text)).toString('base64'),
  duration: spokenMs(text) / 1000,
})

/** In a presentation the service speaks the translations that the presenter subscribed to. */
function speakToAudience(task: LiveTask, { sentenceId, segmentIndex, text, lang }: Result['data']): void {
  const transType = task.spokenPairs.find((pair) => pair.slice(pair.indexOf('-') + 1) === lang)
  if (!transType || task.mutedPairs.has(transType)) return
  task.connection?.report({
    action: 'tts_audio',
    data: {
      ...synthesize(text),
      text,
      transType,
      sentenceRef: { sentenceId, segmentIndex },
      sentenceRefs: [{ $ref: '$.data.sentenceRef' }],
    },
  })
}

/** What else a finished sentence brings: its combined form, and what the service learned from it. */
export function tellSentence(world: World, task: LiveTask, { keyword }: Turn): void {
  if (world.settings.transcripts) tellTranscript(world, task)
  const applied = applyKeyword(world, task.id)
  if (applied) task.connection?.post({ action: 'keyword_applied', data: applied })
  const { userId } = task.owner
  if (!keyword || !learnKeyword(world, userId, task.id, keyword)) return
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
