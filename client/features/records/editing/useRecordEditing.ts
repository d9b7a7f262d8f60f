/** Edit mode: corrections of texts and speakers are staged, and sent together. */
import { computed, ref, shallowRef } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { transTaskApi } from '../api/transTaskApi'
import { failureText } from '../detail/failureText'
import type { RecordContent } from '../detail/useRecordContent'
import type { RecordSpeakers } from '../detail/useRecordSpeakers'
import type { TextFilters } from '../detail/useTextFilters'
import type { ParagraphDraft } from './drafts'
import { areValidSpeakerEdits, buildParagraphEdits, collectSpeakerEdits } from './edits'
import { type ChangedDraft, useDraftTexts } from './useDraftTexts'

interface Edited {
  content: RecordContent
  speakers: RecordSpeakers
  filters: TextFilters
}

export function useRecordEditing({ content, speakers, filters }: Edited) {
  const texts = useDraftTexts(content)
  const isEditing = ref(false)
  const isSaving = ref(false)
  /** The field that should take the focus; without a draft, the first one. */
  const focusRequest = shallowRef<{ draft?: ParagraphDraft }>()

  const speakerEdits = computed(() => collectSpeakerEdits(content.transcript.value.paragraphs, speakers))
  const hasChanges = computed(() => {
    if (!isEditing.value) return false
    const { moves, profiles } = speakerEdits.value
    return texts.hasChanges.value || moves.length > 0 || profiles.length > 0
  })
  /** Unlike `hasChanges`, not for the default speaker's profile, which is saved without anybody changing it. */
  const isUnsaved = computed(() => {
    if (!hasChanges.value) return false
    const { moves, profiles } = speakerEdits.value
    const isRenamed = profiles.some(({ speakerId }) => speakers.stagedProfiles.value.has(speakerId))
    return texts.hasChanges.value || moves.length > 0 || isRenamed
  })

  function enter(): void {
    if (!content.isEditable.value) return
    isEditing.value = true
    filters.showOriginal.value = true
    focusRequest.value = {}
  }

  function leave(): void {
    texts.discard()
    speakers.overrides.value = new Map()
    speakers.stagedProfiles.value = new Map()
    isEditing.value = false
  }

  /** Tells the user why these changes cannot be saved, if there is a reason. */
  function refuse(changed: readonly ChangedDraft[]): boolean {
    const blank = changed.find(({ text }) => !text.trim())
    const tooLong = changed.find(({ text, maxLength }) => text.length > maxLength)
    if (blank) toast.error(t('transTaskPage.emptyParagraphNotAllowed'))
    else if (tooLong) toast.error(t('transTaskPage.paragraphTooLong', { max: tooLong.maxLength }))
    else if (!areValidSpeakerEdits(speakerEdits.value))
      toast.error(t('transTaskPage.paragraphEditSaveFailed'))
    else return false
    const draft = blank ?? tooLong
    if (draft) focusRequest.value = { draft }
    return true
  }

  async function confirmRecordEdits(): Promise<void> {
    if (!content.isEditable.value || !hasChanges.value || isSaving.value) return
    const changed = texts.changedDrafts()
    if (refuse(changed)) return
    const body = buildParagraphEdits(content.transcript.value.paragraphs, changed, speakerEdits.value)
    isSaving.value = true
    try {
      content.takeAnswer(await transTaskApi.confirmParagraphEdits(content.detail.taskId, body))
      await speakers.loadProfiles()
      leave()
      toast.success(t('transTaskPage.paragraphEditSaved'))
    } catch (error) {
      toast.error(failureText(error, 'transTaskPage.paragraphEditSaveFailed'))
    } finally {
      isSaving.value = false
    }
  }

  return {
    texts,
    isEditing,
    isSaving,
    hasChanges,
    isUnsaved,
    focusRequest,
    enter,
    cancel: leave,
    confirmRecordEdits,
  }
}

export type RecordEditing = ReturnType<typeof useRecordEditing>
