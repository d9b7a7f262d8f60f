import { ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import type { SentenceRecord } from './records'
import type { TextMap } from './streamingText'

export interface TranscriptState {
  readonly textMap: Ref<TextMap>
  /** The list and its records aren't reactive: readers follow `getSentenceRevisionIndex`. */
  readonly sentenceList: ShallowRef<SentenceRecord[]>
  /** Starts afresh with a new list object, which drops the old one's log. */
  clearTranscript(): void
}

export function createTranscriptState(): TranscriptState {
  const textMap = ref<TextMap>(new Map())
  const sentenceList = shallowRef<SentenceRecord[]>([])
  return {
    textMap,
    sentenceList,
    clearTranscript() {
      textMap.value = new Map()
      sentenceList.value = []
    },
  }
}
