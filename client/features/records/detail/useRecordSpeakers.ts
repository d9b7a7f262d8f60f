/** Who speaks in a record: what the service has stored, and above it what an edit has staged. */
import { computed, ref, shallowRef } from 'vue'
import type { TransTaskParagraph } from '@shared/service/records'
import { transTaskSpeakerProfileApi } from './detailApi'
import {
  profileOf,
  sortRecordSpeakerIds,
  type SpeakerProfile,
  type SpeakerProfiles,
  withProfiles,
} from './speakerProfiles'
import type { RecordContent } from './useRecordContent'

export function useRecordSpeakers({ detail, transcript, currentRecord }: RecordContent) {
  const showLabels = ref(detail.diarizationEnabled)
  const isLoading = ref(false)
  /** Whether the service has said what the speakers are called. Until then the default names may hide others. */
  const isKnown = ref(false)
  const baseProfiles = shallowRef<SpeakerProfiles>(new Map())
  const stagedProfiles = shallowRef<SpeakerProfiles>(new Map())
  /** The staged speaker of a paragraph, by its order. */
  const overrides = shallowRef<ReadonlyMap<number | undefined, string>>(new Map())

  const speakerOf = ({ paragraphOrder, speakerId }: TransTaskParagraph, staged = overrides.value): string =>
    staged.get(paragraphOrder) ?? speakerId?.trim() ?? ''

  const inUse = computed(() => {
    const [staged, found] = [overrides.value, new Set<string>()]
    for (const paragraph of transcript.value.paragraphs) found.add(speakerOf(paragraph, staged))
    return [...found].filter(Boolean)
  })
  const profiles = computed(() => withProfiles(baseProfiles.value, [...stagedProfiles.value.values()]))
  const currentProfile = (speakerId: string): SpeakerProfile =>
    profileOf(speakerId, profiles.value, inUse.value)

  const list = computed(() =>
    sortRecordSpeakerIds(inUse.value)
      .map(currentProfile)
      .map(({ speakerId, alias, color }) => ({ id: speakerId, name: alias, color })),
  )

  async function fetchProfiles(): Promise<SpeakerProfile[] | null> {
    if (!detail.taskId || !detail.capabilities.canEditSpeakers || !currentRecord.value.diarizationEnabled) {
      return []
    }
    try {
      const stored = await transTaskSpeakerProfileApi.getByTaskId(detail.taskId)
      return stored.map(({ speakerId, alias, color }) => ({ speakerId: speakerId.trim(), alias, color }))
    } catch (error) {
      console.warn('[TaskDetailView] failed to load speaker profiles', error)
      return null
    }
  }

  let lastLoad: Promise<void> | undefined
  async function load(): Promise<void> {
    isLoading.value = true
    const stored = await fetchProfiles()
    baseProfiles.value = withProfiles(new Map(), stored ?? [])
    isKnown.value = stored !== null
    isLoading.value = false
  }
  const loadProfiles = (): Promise<void> => (lastLoad = load())

  /** False when the service doesn't say it now either. */
  async function whenKnown(): Promise<boolean> {
    await lastLoad
    if (!isKnown.value) await loadProfiles()
    return isKnown.value
  }

  return {
    showLabels,
    isLoading,
    isKnown,
    baseProfiles,
    stagedProfiles,
    overrides,
    inUse,
    list,
    speakerOf,
    currentProfile,
    loadProfiles,
    whenKnown,
    /** The speaker whose name stands in front of a paragraph; empty for none. */
    labelledSpeakerOf: (paragraph: TransTaskParagraph): string =>
      showLabels.value ? speakerOf(paragraph) : '',
  }
}

export type RecordSpeakers = ReturnType<typeof useRecordSpeakers>
