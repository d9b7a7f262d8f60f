/** The user's own keywords and their learning switch, as the service last told them. */
import { computed, ref, shallowRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import type { ServiceCallOptions } from '@/core/http'
import { aiConfigApi, type AiConfigRecord, type KeywordEntry } from '../api/aiConfigApi'
import { parseKeywordList } from '../keywords/keywords'

/** Where a keyword came from is for the service to say. */
const wordsOf = ({ hotWord, targetWord }: KeywordEntry): KeywordEntry => ({ hotWord, targetWord })

/** `user` names the signed-in account. */
export function createPersonalKeywords(user: () => string | null) {
  const aiKeywords = ref('')
  const keywordEntries = shallowRef<KeywordEntry[]>([])
  const keywordLearningEnabled = ref(true)
  const keywordLearningSaving = ref(false)
  const changesUnderWay = ref(0)
  const lastApplied = createLatest()
  let queue: Promise<unknown> = Promise.resolve()

  function applyKeywords(record: Partial<AiConfigRecord>): void {
    lastApplied.cancel()
    aiKeywords.value = record.keywords ?? ''
    keywordEntries.value =
      record.keywordEntries ??
      parseKeywordList(record.keywords).map((entry) => ({ ...entry, source: 'manual' }))
    keywordLearningEnabled.value = record.keywordLearningEnabled ?? true
  }

  /** A read that a change has overtaken would bring back the list from before it. */
  async function readRecord(how?: ServiceCallOptions): Promise<AiConfigRecord> {
    const owner = user()
    const isNewest = lastApplied.hold()
    const record = await aiConfigApi.getUserAiConfig(how)
    if (owner === user() && isNewest()) applyKeywords(record)
    return record
  }

  /** Each answer replaces the whole list, so changes go out one after the other. */
  function change(send: () => Promise<AiConfigRecord>): Promise<AiConfigRecord> {
    const owner = user()
    async function run(): Promise<AiConfigRecord> {
      try {
        if (owner === null || owner !== user()) throw new Error('Keyword account changed')
        const record = await send()
        if (owner === user()) applyKeywords(record)
        return record
      } finally {
        changesUnderWay.value -= 1
      }
    }
    changesUnderWay.value += 1
    const result = queue.then(run)
    queue = Promise.allSettled([result])
    return result
  }

  async function setKeywordLearning(isOn: boolean): Promise<void> {
    const owner = user()
    if (owner === null || keywordLearningSaving.value) return
    keywordLearningSaving.value = true
    try {
      const record = await aiConfigApi.patch({ keywordLearningEnabled: isOn })
      if (owner !== user()) return
      lastApplied.cancel()
      keywordLearningEnabled.value = record.keywordLearningEnabled ?? true
    } finally {
      keywordLearningSaving.value = false
    }
  }

  function reset(): void {
    applyKeywords({})
    keywordLearningSaving.value = false
  }

  return {
    readRecord,
    reset,
    exposed: {
      aiKeywords,
      keywordEntries,
      keywordLearningEnabled,
      keywordLearningSaving,
      keywordsSaving: computed(() => changesUnderWay.value > 0),
      /** Resolves when the changes asked for so far have been answered, with or without success. */
      whenKeywordsSaved: (): Promise<unknown> => queue,
      applyKeywords,
      refreshKeywords: async (): Promise<void> => void (await readRecord()),
      addKeywords: (entries: readonly KeywordEntry[]) => change(() => aiConfigApi.add(entries.map(wordsOf))),
      editKeyword: (hotWord: string, entry: KeywordEntry) =>
        change(() => aiConfigApi.edit(hotWord, wordsOf(entry))),
      removeKeyword: (hotWord: string) => change(() => aiConfigApi.remove(hotWord)),
      setKeywordLearning,
    },
  }
}
