/** Edit mode: corrections of texts and speakers are staged, and sent together. A draft keeps them until then. */
import { computed, ref, shallowRef, watch } from 'vue'
import type { Changes } from '@/core/drafts'
import { isGone } from '@/core/http'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { DEFAULT_REALTIME_SPEAKER_ID } from '@/realtime/speakers'
import { transTaskApi } from '../api/transTaskApi'
import { transTaskSpeakerProfileApi } from '../detail/detailApi'
import { failureText } from '../detail/failureText'
import { profileOf, withProfiles } from '../detail/speakerProfiles'
import type { RecordContent } from '../detail/useRecordContent'
import type { RecordSpeakers } from '../detail/useRecordSpeakers'
import type { TextFilters } from '../detail/useTextFilters'
import { buildRecordPlainText } from '../export/plainText'
import { openRecordDraft } from '../stores/recordDraft'
import type { ParagraphDraft } from './drafts'
import { areValidSpeakerEdits, buildParagraphEdits, collectSpeakerEdits, type SpeakerEdits } from './edits'
import { speakerChangesOf, stagedSpeakers } from './speakerDraft'
import { useDraftTexts } from './useDraftTexts'

interface Edited {
  content: RecordContent
  speakers: RecordSpeakers
  filters: TextFilters
}

export function useRecordEditing({ content, speakers, filters }: Edited) {
  const { transcript, detail } = content
  const { baseProfiles, stagedProfiles, overrides } = speakers
  const texts = useDraftTexts(content)
  const isEditing = ref(false)
  const isSaving = ref(false)
  /** Found out by a save: the record was deleted on another device. */
  const isRecordGone = ref(false)
  /** The field that should take the focus; without a draft, the first one. */
  const focusRequest = shallowRef<{ draft?: ParagraphDraft }>()

  const speakerEdits = computed(() => collectSpeakerEdits(transcript.value.paragraphs, speakers))
  const hasChanges = computed(() => {
    if (!isEditing.value) return false
    const { moves, profiles } = speakerEdits.value
    return texts.hasChanges.value || moves.length > 0 || profiles.length > 0
  })
  /** Unlike `hasChanges`, without the default speaker's profile, which is saved without anybody changing it. */
  const changes = computed((): Changes => {
    if (!isEditing.value) return {}
    const { moves, profiles } = speakerEdits.value
    const changed = profiles.filter(({ speakerId }) => stagedProfiles.value.has(speakerId))
    return { ...Object.fromEntries(texts.typed), ...speakerChangesOf({ moves, profiles: changed }, speakers) }
  })

  const draft = openRecordDraft(detail.taskId)
  const earlier = shallowRef(draft.earlier)
  /** What was left unsaved here and can still be made, until the person goes on with it or gives it up. */
  const offer = computed(() => {
    if (!earlier.value || isEditing.value || !content.isEditable.value) return null
    const found = earlier.value
    const open = {
      texts: texts.openTexts(found.changes),
      ...stagedSpeakers(found.changes, transcript.value.paragraphs, baseProfiles.value),
    }
    const isEmpty = open.texts.size === 0 && open.overrides.size === 0 && open.profiles.length === 0
    return isEmpty ? null : { ...open, changedAt: found.changedAt }
  })
  // At once: the record may be closed before anything else runs.
  watch(changes, (now) => isEditing.value && draft.keep(now), { flush: 'sync' })

  function enter(): void {
    if (!content.isEditable.value) return
    const resumed = offer.value
    if (resumed) {
      overrides.value = resumed.overrides
      stagedProfiles.value = withProfiles(new Map(), resumed.profiles)
      texts.takeOver(resumed.texts)
    }
    earlier.value = null
    isEditing.value = true
    filters.showOriginal.value = true
    focusRequest.value = { draft: resumed ? texts.changedDrafts()[0] : undefined }
  }

  /** Drops all that was staged. */
  function leave(): void {
    texts.discard()
    overrides.value = new Map()
    stagedProfiles.value = new Map()
    isEditing.value = false
    draft.clear()
  }

  function discardOffer(): void {
    earlier.value = null
    draft.clear()
  }

  /** Tells the user why these changes cannot be saved, if there is a reason. */
  function refuse(): boolean {
    const changed = texts.changedDrafts()
    const blank = changed.find(({ text }) => !text.trim())
    const tooLong = changed.find(({ text, maxLength }) => text.length > maxLength)
    const disputed = changed.find(texts.isDisputed)
    if (blank) toast.error(t('transTaskPage.emptyParagraphNotAllowed'))
    else if (tooLong) toast.error(t('transTaskPage.paragraphTooLong', { max: tooLong.maxLength }))
    else if (disputed) toast.warning(t('drafts.changedMeanwhile'))
    else if (!areValidSpeakerEdits(speakerEdits.value))
      toast.error(t('transTaskPage.paragraphEditSaveFailed'))
    else return false
    const field = blank ?? tooLong ?? disputed
    if (field) focusRequest.value = { draft: field }
    return true
  }

  /** What is shown, as it has been corrected so far. */
  const plainText = (): string =>
    buildRecordPlainText({
      ...filters,
      paragraphs: filters.visibleParagraphs.value.map(texts.corrected),
      convertText: content.convertText,
      getSpeakerPrefix(paragraph) {
        const speakerId = speakers.labelledSpeakerOf(paragraph)
        return speakerId && `${speakers.currentProfile(speakerId).alias} :`
      },
    })

  /**
   * Without the default speaker's profile that nobody has changed, unless the record really has none: the names may
   * only have failed to load, and it would replace one that was given.
   */
  async function withoutGuesses(edits: SpeakerEdits): Promise<SpeakerEdits> {
    const chosen = edits.profiles.filter(({ speakerId, alias, color }) => {
      const before = profileOf(speakerId, baseProfiles.value, speakers.inUse.value)
      return alias !== before.alias || color !== before.color
    })
    if (chosen.length === edits.profiles.length) return edits
    const stored = await transTaskSpeakerProfileApi.getByTaskId(detail.taskId).catch(() => null)
    const isNamed = stored?.some(({ speakerId }) => speakerId.trim() === DEFAULT_REALTIME_SPEAKER_ID) ?? true
    return isNamed ? { ...edits, profiles: chosen } : edits
  }

  async function save(): Promise<void> {
    // Another window may have corrected the same text since this record was loaded.
    content.takeAnswer(await transTaskApi.getTransTaskById(detail.taskId))
    if (refuse()) return
    const edits = await withoutGuesses(speakerEdits.value)
    const body = buildParagraphEdits(transcript.value.paragraphs, texts.changedDrafts(), edits)
    content.takeAnswer(await transTaskApi.confirmParagraphEdits(detail.taskId, body))
    baseProfiles.value = withProfiles(baseProfiles.value, edits.profiles)
    leave()
    toast.success(t('transTaskPage.paragraphEditSaved'))
    void speakers.loadProfiles()
  }

  async function confirmRecordEdits(): Promise<void> {
    if (!content.isEditable.value || !hasChanges.value || isSaving.value || refuse()) return
    isSaving.value = true
    try {
      await save()
    } catch (error) {
      toast.error(failureText(error, 'transTaskPage.paragraphEditSaveFailed'))
      isRecordGone.value = isGone(error)
    } finally {
      isSaving.value = false
    }
  }

  return {
    texts,
    isEditing,
    isSaving,
    isRecordGone,
    hasChanges,
    isUnsaved: computed(() => Object.keys(changes.value).length > 0),
    isKept: draft.isKept,
    offer,
    discardOffer,
    focusRequest,
    plainText,
    enter,
    cancel: leave,
    confirmRecordEdits,
  }
}

export type RecordEditing = ReturnType<typeof useRecordEditing>
