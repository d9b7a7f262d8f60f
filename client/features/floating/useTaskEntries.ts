/*
 * Turns the task's sentences into the entries that the subtitles show, as a computed. The builder
 * and `paragraphIdMap` outlive a single evaluation, so both are emptied as soon as the task gets
 * another list. That watch has to be synchronous: a read in the same tick would otherwise build on
 * leftovers of the old list.
 */
import { computed, type ComputedRef, type MaybeRefOrGetter, toValue, watch } from 'vue'
import { createPipEntriesBuilder } from '@/features/transcript'
import { useTransRecordStore } from '@/realtime/task'
import type { PipEntry } from '@shared/desktop/floatingWindow'

/** The last paragraphs of this client's task. They cost nothing while nobody reads them. */
export function useTaskEntries(speakerLabelsEnabled: MaybeRefOrGetter<boolean>): ComputedRef<PipEntry[]> {
  const task = useTransRecordStore()
  const buildEntries = createPipEntriesBuilder()
  const paragraphIdMap = new Map<string, string>()

  // Before anything is worked out from the new list.
  watch(
    () => task.sentenceList,
    () => {
      // Reached only when the list itself is replaced; a sentence changed within it leaves both as
      // they are.
      paragraphIdMap.clear()
      buildEntries.reset()
    },
    { flush: 'sync' },
  )

  return computed(
    () =>
      buildEntries({
        sentenceList: task.sentenceList,
        paragraphIdMap,
        chineseScriptOverride: task.chineseScriptOverride,
        segmentationMode: task.transcriptSegmentationMode,
        segmentationPolicy: task.paragraphSegmentationPolicy,
        targetLangs: task.isLocalMultiTargetMode ? task.normalizedSpeechShareAudienceTargetLangs : [],
        diarizationEnabled: task.activeDiarizationEnabled === true,
        speakerLabelsEnabled: toValue(speakerLabelsEnabled),
        speakers: task.speakers,
        resolveSpeakerId: task.resolveRealtimeSentenceSpeaker,
      }).entries,
  )
}
