/** The record that a view shows, with the changes that the service has confirmed since it was loaded. */
import { computed, shallowRef } from 'vue'
import type { TransTask } from '@shared/service/records'
import { convertTranscriptChineseScript, resolveTranscriptChineseScript } from '@/features/transcript'
import { getCurrentLocale } from '@/locales'
import { getTaskDisplayName, TransTaskStatus } from '@/realtime/speakers'
import { type RecordDetail, recordDetailToTask } from '../stores/recordDetail'
import type { RecordTitleState } from '../stores/titles'
import { isAddressable, knownTargetLanguages, type RecordTranscript } from './paragraphs'

/**
 * A record may lack any of the three lists. Each absent one becomes an empty array, so whoever
 * reads a transcript can loop and take lengths without a check.
 */
const transcriptOf = (record: TransTask | RecordDetail): RecordTranscript => ({
  paragraphs: record.paragraphList ?? [],
  translations: record.multiTargetParagraphList ?? [],
  targetLangList: record.targetLangList ?? [],
})

export function useRecordContent(detail: RecordDetail, title: () => RecordTitleState) {
  // Undefined until `takeAnswer` runs for the first time; up to then the record shown is built
  // from `detail`.
  const serverCopy = shallowRef<TransTask>()
  /** Shallow, and replaced whole: it may hold thousands of paragraphs. */
  const transcript = shallowRef(transcriptOf(detail))

  const taskView = computed(() => recordDetailToTask(detail, title()))
  // The name and its flag come from `taskView` even after an answer has been taken, so an answer
  // that carries an older name can't push the current title aside.
  const currentRecord = computed((): TransTask => {
    const { name, useCustomName } = taskView.value
    return serverCopy.value ? { ...serverCopy.value, name, useCustomName } : taskView.value
  })
  const script = computed(() => resolveTranscriptChineseScript(detail.chineseScript, getCurrentLocale()))

  // Only an explicit `false` in `detailEditable` refuses; a record that doesn't say counts as
  // editable. The storage source is compared in capitals, so 'oss' archives a record just as 'OSS'
  // does.
  const isEditable = computed(() => {
    const { detailEditable, storageSource } = currentRecord.value
    const isArchived = storageSource?.toUpperCase() === 'OSS'
    const isAllowed = detail.capabilities.canEditContent && detailEditable !== false && !isArchived
    return isAllowed && isAddressable(transcript.value)
  })

  return {
    detail,
    transcript,
    currentRecord,
    script,
    isEditable,
    displayTitle: computed(() => getTaskDisplayName(taskView.value)),
    isCompleted: computed(() => currentRecord.value.status === TransTaskStatus.COMPLETED),
    knownLanguages: computed(() => knownTargetLanguages(transcript.value)),
    hasSourceText: computed(() => transcript.value.paragraphs.some(({ sourceText }) => sourceText)),
    convertText: (text: string | undefined, language: string | null | undefined): string =>
      convertTranscriptChineseScript(text, language, script.value),
    // The answer replaces the transcript, it isn't merged into it: an answer without
    // `paragraphList` leaves no paragraphs on show. So it has to be a whole record.
    takeAnswer(answer: TransTask): void {
      serverCopy.value = answer
      transcript.value = transcriptOf(answer)
      // The record may be opened again from what is at hand, while the service is out of reach.
      const { paragraphs: paragraphList, translations: multiTargetParagraphList } = transcript.value
      // This changes the caller's own object. The lists go in with their defaults applied, so a
      // view made from `detail` later starts with the confirmed texts.
      Object.assign(detail, { paragraphList, multiTargetParagraphList, ownedTask: answer })
    },
  }
}

export type RecordContent = ReturnType<typeof useRecordContent>
