/** All that the view of one record holds. It is made anew for each record, so nothing carries over. */
import { inject, type InjectionKey, provide } from 'vue'
import { copyTextWithFeedback } from '@/kit'
import { useRecordEditing } from '../editing/useRecordEditing'
import { useSpeakerChanges } from '../editing/useSpeakerChanges'
import { useRecordExport } from '../export/useRecordExport'
import type { RecordDetail } from '../stores/recordDetail'
import type { RecordTitleState } from '../stores/titles'
import { useRecordSummary } from '../summary/useRecordSummary'
import { useRecordSharing } from './menu/useRecordSharing'
import { useMeetingEnd } from './useMeetingEnd'
import { useRecordActions } from './useRecordActions'
import { useRecordContent } from './useRecordContent'
import { useRecordSpeakers } from './useRecordSpeakers'
import { useTextFilters } from './useTextFilters'

/**
 * The order of the calls follows what each part takes from the ones before: filters and speakers
 * read the content, editing needs all three, and the speaker changes need `isEditing` to tell
 * whether an edit is going on.
 */
export function createRecordView(detail: RecordDetail, title: () => RecordTitleState) {
  const actions = useRecordActions()
  const content = useRecordContent(detail, title)
  const filters = useTextFilters(content)
  const speakers = useRecordSpeakers(content)
  const editing = useRecordEditing({ content, speakers, filters })
  const speakerChanges = useSpeakerChanges({ content, speakers, isEditing: editing.isEditing })
  const sharing = useRecordSharing(content)
  const summary = useRecordSummary(detail, actions)
  const exporting = useRecordExport({
    detail,
    exportRecord: actions.exportRecord,
    // Passed as functions, so that the title and the choices are those of the moment they are
    // asked for, not those of the moment when the view was made.
    title: () => content.displayTitle.value,
    choices: () => ({
      summaryLang: summary.language.value,
      includeOriginal: filters.showOriginal.value,
      targetLangs: filters.selectedLanguages.value,
    }),
  })

  // The text comes from the editing part, so during an edit the copy holds the corrections as they
  // stand.
  const copyOriginal = (): Promise<boolean> => copyTextWithFeedback(editing.plainText())

  // The three requests run side by side and nothing waits for them here, so no part may count on
  // another having finished.
  function load(): void {
    void speakers.loadProfiles()
    void sharing.loadRecordSharing()
    void summary.open()
  }
  // A record without an id has nothing to ask the service by. `load` is also handed to
  // `useMeetingEnd`, so it has to bear being run more than once.
  if (detail.taskId) load()
  useMeetingEnd(content, load)

  return {
    actions,
    content,
    filters,
    speakers,
    editing,
    speakerChanges,
    sharing,
    summary,
    exporting,
    copyOriginal,
  }
}

export type RecordViewState = ReturnType<typeof createRecordView>

const RECORD_VIEW: InjectionKey<RecordViewState> = Symbol('recordView')

export const provideRecordView = (view: RecordViewState): void => provide(RECORD_VIEW, view)
/**
 * Has to be called in a component below the one that ran `provideRecordView`. Elsewhere `inject`
 * gives undefined, which the `!` hides from the type until the first property is read.
 */
export const useRecordView = (): RecordViewState => inject(RECORD_VIEW)!
