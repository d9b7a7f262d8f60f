/**
 * Copying a selection that takes in rows which aren't drawn. The browser gives the text of the page, with a
 * mark wherever text is missing, and the marks give way to what the record has there.
 */
import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'
import type { TransTaskParagraph } from '@shared/service/records'
import { formatPlaybackTime } from '@/core/platform'
import { draftKey, type DraftSide } from '../editing/drafts'
import { buildRecordPlainText } from '../export/plainText'
import type { DisplayParagraph } from './paragraphs'
import { useRecordView } from './useRecordView'

/** The number of a place between two characters that no text contains. */
const MARK = /\uFDD0(\d+)\uFDD0/g

export function useRecordCopy(view: Readonly<Ref<HTMLElement | null>>): void {
  const { content, filters, speakers, editing } = useRecordView()

  function headOf(paragraph: DisplayParagraph): string {
    const speakerId = speakers.labelledSpeakerOf(paragraph)
    const speaker = speakerId && `\n${speakers.currentProfile(speakerId).alias}\n`
    return `${speaker}${formatPlaybackTime(paragraph.startTime ?? 0)}\n`
  }

  /**
   * In the form that the browser gives to drawn rows: an empty line follows a text, but not a field, and
   * another stands above a speaker.
   */
  function textOfRows(paragraphs: readonly DisplayParagraph[]): string {
    const isEditing = editing.isEditing.value
    const typed = new Map(isEditing ? editing.texts.changedDrafts().map(({ key, text }) => [key, text]) : [])
    const withTyped = <Entry extends TransTaskParagraph>(entry: Entry, side: DraftSide): Entry => ({
      ...entry,
      sourceText: typed.get(draftKey(entry, 'source')) ?? entry.sourceText,
      targetText: typed.get(draftKey(entry, side)) ?? entry.targetText,
    })
    const textOfRow = (paragraph: DisplayParagraph): string =>
      buildRecordPlainText({
        ...filters,
        paragraphs: [withTyped(paragraph, 'target')],
        getVisibleTargets: (one) =>
          filters.getVisibleTargets(one).map((entry) => withTyped(entry, 'translation')),
        convertText: (text, language) =>
          isEditing ? content.convertText(text, language) : `${content.convertText(text.trim(), language)}\n`,
        getSpeakerPrefix: headOf,
      })
    return paragraphs.map((one) => textOfRow(one).slice(0, -2)).join('\n')
  }

  function textMissingIn(place: Element): string {
    const field = place.querySelector('textarea')
    if (field) return field.value
    const [before, after] = [place.previousElementSibling, place.nextElementSibling].map((row) =>
      row?.getAttribute('data-row'),
    )
    return textOfRows(
      filters.visibleParagraphs.value.slice(
        before ? Number(before) + 1 : 0,
        after ? Number(after) : undefined,
      ),
    )
  }

  function copy(event: ClipboardEvent): void {
    const places = [...(view.value?.querySelectorAll('.detail-space, .draft-field') ?? [])]
    const marks = places.map((_, at) => new Text(`\uFDD0${at}\uFDD0`))
    places.forEach((place, at) => place.append(marks[at]!))
    const marked = String(document.getSelection())
    for (const mark of marks) mark.remove()
    const text = marked.replace(MARK, (_, at) => textMissingIn(places[at]!))
    if (text === marked || !event.clipboardData) return
    event.clipboardData.setData('text/plain', text)
    event.preventDefault()
  }

  // The event of a selection that begins outside the record doesn't pass through it.
  useEventListener(document, 'copy', copy, { capture: true })
}
