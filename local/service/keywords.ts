import { randomUUID } from 'node:crypto'
import type { Keyword } from './live/script'
import type { World } from './world'

export interface KeywordEntry extends Keyword {
  source: 'manual' | 'auto'
}

/** A user's settings of the AI assistant. */
export interface AssistantSettings {
  isActivated: boolean
  keywordEntries: KeywordEntry[]
  keywordLearningEnabled: boolean
  context: string
}

interface LearnedKeyword {
  eventId: string
  status: 'pending' | 'kept' | 'undone' | 'edited'
  keyword: KeywordEntry
  originalHotWord: string
  /** The running recognition uses it. */
  isApplied: boolean
}

const APPLIED_PAUSE_MS = 30_000

export const assistantOf = (world: World, userId: string): AssistantSettings =>
  world.area(`assistant of ${userId}`, () => ({
    isActivated: true,
    keywordEntries: [],
    keywordLearningEnabled: true,
    context: '',
  }))

/** What a task has taught the service, the latest last. */
const learnedIn = (world: World, taskId: number): { events: LearnedKeyword[]; nextAppliedAt: number } =>
  world.area(`keywords of task ${taskId}`, () => ({ events: [], nextAppliedAt: 0 }))

const isWord = (hotWord: string) => (entry: Keyword) => entry.hotWord.toLowerCase() === hotWord.toLowerCase()

/** Puts entries into the list. A known word keeps its place and spelling, and takes a new target word. */
export function putKeywords({ keywordEntries }: AssistantSettings, entries: KeywordEntry[]): void {
  for (const entry of entries) {
    const known = keywordEntries.find(isWord(entry.hotWord))
    if (!known && entry.hotWord) keywordEntries.push({ ...entry })
    if (known && entry.targetWord) known.targetWord = entry.targetWord
  }
}

export function dropKeyword(settings: AssistantSettings, hotWord: string): void {
  settings.keywordEntries = settings.keywordEntries.filter((entry) => !isWord(hotWord)(entry))
}

/** The new entry takes the place of the old one, and of any other with its word. */
export function replaceKeyword(settings: AssistantSettings, hotWord: string, entry: KeywordEntry): void {
  const at = settings.keywordEntries.findIndex(isWord(hotWord))
  dropKeyword(settings, hotWord)
  dropKeyword(settings, entry.hotWord)
  settings.keywordEntries.splice(at < 0 ? Infinity : at, 0, entry)
}

/** The state of a task's keyword learning, as the client follows it. */
export function keywordSnapshot(world: World, userId: string, taskId: number) {
  const { events, nextAppliedAt } = learnedIn(world, taskId)
  const latest = events.at(-1)
  return {
    taskId,
    serverNow: Date.now(),
    learningAvailable: assistantOf(world, userId).keywordLearningEnabled,
    nextAppliedAt,
    ...(latest && {
      addedEvent: {
        eventId: latest.eventId,
        status: latest.status,
        keyword: latest.keyword,
        originalHotWord: latest.originalHotWord,
      },
    }),
  }
}

/** Learns a word that was spoken; false for one that the user has or has judged, or where learning is off. */
export function learnKeyword(world: World, userId: string, taskId: number, word: Keyword): boolean {
  const settings = assistantOf(world, userId)
  const offered = learnedIn(world, taskId).events.map(({ originalHotWord }) => ({ hotWord: originalHotWord }))
  const isKnown = [...settings.keywordEntries, ...offered].some(isWord(word.hotWord))
  if (isKnown || !settings.isActivated || !settings.keywordLearningEnabled) return false
  const keyword: KeywordEntry = { ...word, source: 'auto' }
  putKeywords(settings, [keyword])
  learnedIn(world, taskId).events.push({
    eventId: randomUUID(),
    status: 'pending',
    keyword,
    originalHotWord: word.hotWord,
    isApplied: false,
  })
  return true
}

export interface Verdict {
  taskId: number
  eventId: string
  status: 'kept' | 'undone' | 'edited'
  /** What an edited word became. */
  keyword?: KeywordEntry
}

/** The user's verdict on a learned word, of which the first counts; false for an unknown word. */
export function judgeKeyword(
  world: World,
  userId: string,
  { taskId, eventId, status, keyword }: Verdict,
): boolean {
  const event = learnedIn(world, taskId).events.find((one) => one.eventId === eventId)
  if (!event) return false
  if (event.status === 'pending') {
    event.status = status
    if (keyword) event.keyword = keyword
    if (status === 'undone') dropKeyword(assistantOf(world, userId), event.originalHotWord)
  }
  return true
}

/** Takes a word that the user kept into the running recognition, one now and then. */
export function applyKeyword(world: World, taskId: number) {
  const learned = learnedIn(world, taskId)
  const serverNow = Date.now()
  const event = learned.events.find(
    ({ status, isApplied }) => !isApplied && (status === 'kept' || status === 'edited'),
  )
  if (!event || serverNow < learned.nextAppliedAt) return null
  event.isApplied = true
  learned.nextAppliedAt = serverNow + APPLIED_PAUSE_MS
  return { taskId, eventId: event.eventId, serverNow, nextAppliedAt: learned.nextAppliedAt }
}
