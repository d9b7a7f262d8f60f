/** Corrections of a stored transcript and of its speakers. A request is taken whole or not at all. */
import * as calls from '../../../src/shared/service/records'
import { serve } from '../contract'
import { text, type Routes } from '../http'
import { DEFAULT_SPEAKER, deleteSpeaker, moveSentences, putProfile, speakerOf, speakersOf } from '../speakers'
import type { World } from '../world'
import { invalid, ofRecord } from './access'
import { isName } from './folders'
import type { Meeting } from './meetings'
import { changeRecord, editOf, fullRecord } from './record'

/**
 * Takes '#1a2B3c', but neither the short '#fff' nor a colour name.
 */
const COLOR = /^#[\da-f]{6}$/i
const MAX_TEXT_LENGTH = 10_000
const MAX_PROFILE_EDITS = 500
/**
 * Lets a caller hand applyEdits one kind of edit and leave out the others.
 */
const NO_EDITS = { paragraphEdits: [], sourceEdits: [], targetEdits: [], speakerProfileEdits: [] }

/**
 * An edit must name a speaker and change something: with neither alias nor colour it is refused.
 * What is given must be valid, even if the other field alone would do.
 */
export const isProfileEdit = ({ speakerId, alias, color }: calls.SpeakerProfileEdit): boolean =>
  isName(speakerId) &&
  (alias !== undefined || color !== undefined) &&
  (alias === undefined || isName(alias)) &&
  (color === undefined || COLOR.test(text(color)))

/**
 * Expects a profile that passed isProfileEdit. A field that was not given is left out of the
 * stored patch instead of being set to undefined.
 */
export const saveProfile = (
  world: World,
  taskId: number,
  { speakerId, alias, color }: calls.SpeakerProfileEdit,
) =>
  putProfile(speakersOf(world, taskId), {
    speakerId: text(speakerId),
    ...(alias !== undefined && { alias: text(alias) }),
    ...(color !== undefined && { color: text(color) }),
  })

/**
 * Checks a whole request without changing anything. A paragraphOrder is an index into the
 * meeting's sentences, so one past the end finds none and fails. A target edit also needs a
 * language in which that sentence already has a translation. DEFAULT_SPEAKER stands in for a
 * missing speakerId during the check and is not stored.
 */
function areValid(meeting: Meeting, edits: calls.ParagraphEdits): boolean {
  const sentences = meeting.sentences()
  // A missing text counts as empty and fits; one of exactly 10,000 characters still fits.
  const fit = (...texts: (string | undefined)[]) => texts.every((one = '') => one.length <= MAX_TEXT_LENGTH)
  return (
    edits.paragraphEdits.every(
      ({ paragraphOrder, sourceText, targetText, speakerId }) =>
        sentences[paragraphOrder] && fit(sourceText, targetText) && isName(speakerId ?? DEFAULT_SPEAKER),
    ) &&
    edits.targetEdits.every(
      ({ paragraphOrder, targetLang, targetText }) =>
        sentences[paragraphOrder]?.translations.has(targetLang) && fit(targetText),
    ) &&
    edits.speakerProfileEdits.length <= MAX_PROFILE_EDITS &&
    edits.speakerProfileEdits.every(isProfileEdit)
  )
}

export function editRoutes(world: World): Routes {
  // The record is marked as changed before it is read back, so the answer is built after the
  // edits.
  function changed(meeting: Meeting) {
    changeRecord(world, meeting.id)
    return { data: fullRecord(world, meeting) }
  }

  // Writing starts after areValid has passed the whole request. The order of the loops matters: if
  // a paragraph edit and a target edit set the same translation, the target edit is written last
  // and stands.
  function applyEdits(meeting: Meeting, given: Partial<calls.ParagraphEdits>) {
    const edits = { ...NO_EDITS, ...given }
    if (!areValid(meeting, edits)) return invalid('Invalid edit')
    const sentences = meeting.sentences()
    for (const { paragraphOrder, sourceText, targetText, speakerId } of edits.paragraphEdits) {
      // areValid has found a sentence at this index, hence the assertion.
      const sentence = sentences[paragraphOrder]!
      const edit = editOf(world, meeting.id, paragraphOrder)
      // A paragraph edit names no language, so its targetText belongs to the sentence's first
      // translation in the order of the map.
      const [firstTarget = ''] = sentence.translations.keys()
      if (sourceText !== undefined) edit.sourceText = sourceText
      if (targetText !== undefined) edit.targetTexts.set(firstTarget, targetText)
      if (speakerId !== undefined) moveSentences(speakersOf(world, meeting.id), [sentence], text(speakerId))
    }
    for (const { paragraphOrder, targetLang, targetText } of edits.targetEdits) {
      editOf(world, meeting.id, paragraphOrder).targetTexts.set(targetLang, targetText)
    }
    for (const profile of edits.speakerProfileEdits) saveProfile(world, meeting.id, profile)
    return changed(meeting)
  }

  // Hands the sentences of one speaker to another and then removes the first.
  function mergeSpeaker(meeting: Meeting, from: string, into: string) {
    // Merging a speaker into itself would end with its deletion, so it is refused along with
    // merging the default speaker away.
    if (from === DEFAULT_SPEAKER || from === into || !isName(into)) return invalid('Invalid speaker')
    const speakers = speakersOf(world, meeting.id)
    // Collected before the move, while speakerOf still answers with the old speaker, and the
    // speaker is deleted once nothing is left to move.
    const theirs = meeting.sentences().filter((one) => speakerOf(speakers, one, one.speaker) === from)
    moveSentences(speakers, theirs, into)
    deleteSpeaker(speakers, from)
    return changed(meeting)
  }

  // The routes share applyEdits and differ in the lists they fill. In the speaker route the id
  // from the path is written after the body's fields, so it wins over a speakerId in the body. A
  // mergeToSpeakerId turns that call into a merge, and an alias or colour beside it is then
  // ignored.
  return serve(calls, {
    'POST /trans_task/{id}/paragraph/confirm': ofRecord(world, (meeting, { body }) =>
      applyEdits(meeting, body),
    ),
    'POST /trans_task/{id}/speaker/confirm': ofRecord(world, (meeting, { body }) =>
      applyEdits(meeting, { speakerProfileEdits: body.speakerProfileEdits }),
    ),
    'PATCH /trans_task/{id}/detail/speaker/{speakerId}': ofRecord(world, (meeting, { params, body }) =>
      body.mergeToSpeakerId === undefined
        ? applyEdits(meeting, { speakerProfileEdits: [{ ...body, speakerId: params.speakerId }] })
        : mergeSpeaker(meeting, params.speakerId, text(body.mergeToSpeakerId)),
    ),
    'PATCH /trans_task/{id}/detail/paragraph/{paragraphOrder}/speaker': ofRecord(world, (meeting, call) =>
      applyEdits(meeting, {
        paragraphEdits: [
          { paragraphOrder: Number(call.params.paragraphOrder), speakerId: call.body.speakerId },
        ],
      }),
    ),
  })
}
