/** A record as the service answers with it: a meeting, and what its owner has changed about it. */
import type { TransTask, TransTaskParagraph } from '../../../src/shared/service/records'
import type { Sentence } from '../live/transcript'
import { speakerOf, speakersOf } from '../speakers'
import { wantsTitle } from '../userSettings'
import type { World } from '../world'
import type { Meeting } from './meetings'

const RUNNING = 1
const COMPLETED = 2

/**
 * Only what the owner has set is kept. A missing name lets the automatic title show, and a missing
 * or null folder means unfiled.
 */
interface Changes {
  name?: string
  folderId?: number | null
  starred?: boolean
  updatedAt?: number
}

interface ParagraphEdit {
  sourceText?: string
  /** By language. */
  targetTexts: Map<string, string>
}

export const allChanges = (world: World): Map<number, Changes> =>
  world.area('record changes', () => new Map())

/** By record, then by paragraph order. */
export const allEdits = (world: World): Map<number, Map<number, ParagraphEdit>> =>
  world.area('record edits', () => new Map())

/**
 * Later values win: stored changes, then the present time, then the new changes. A caller can
 * therefore set `updatedAt` itself, and a call without changes merely marks the record as updated.
 */
export function changeRecord(world: World, id: number, changes: Changes = {}): void {
  allChanges(world).set(id, { ...allChanges(world).get(id), updatedAt: Date.now(), ...changes })
}

/**
 * Gives out the stored edit for the caller to fill in, creating it where there is none. Code that
 * only reads goes to `allEdits` instead, so that looking at a record leaves no empty edits behind.
 */
export function editOf(world: World, id: number, paragraphOrder: number): ParagraphEdit {
  const edits = allEdits(world).get(id) ?? new Map<number, ParagraphEdit>()
  const edit = edits.get(paragraphOrder) ?? { targetTexts: new Map() }
  allEdits(world).set(id, edits.set(paragraphOrder, edit))
  return edit
}

/** When the automatic title was ready; 0 before that. */
function titledAt(world: World, { endedAt, owner, topic }: Meeting): number {
  const at = endedAt + world.settings.titleDelayMs
  // Needs an ended meeting, something said, the delay passed and the user's wish for titles. With
  // an end at 10,000 and a delay of 3000, the result is 0 until 13,000 and 13,000 from then on.
  const isTitled = endedAt && topic && at <= Date.now() && wantsTitle(world, owner.userId, endedAt)
  return isTitled ? at : 0
}

/** A record as lists show it: without its paragraphs. */
export function listedRecord(world: World, meeting: Meeting): TransTask {
  const { id, startedAt, endedAt, modeCode, scenarioCode } = meeting
  const changes = allChanges(world).get(id) ?? {}
  const titled = titledAt(world, meeting)
  // The owner's name wins, then the topic once its title is ready. Until then the name is empty,
  // even if the topic is known.
  const name = changes.name ?? (titled ? meeting.topic : '')
  // The update time is the latest of start, end, title and last change. The title's time drops out
  // when the owner has given a name, because the title is then not shown.
  return {
    id,
    userId: Number(meeting.owner.userId),
    name,
    useCustomName: name !== '',
    status: endedAt ? COMPLETED : RUNNING,
    creditTime: meeting.seconds,
    startTime: startedAt,
    endTime: endedAt,
    createTime: startedAt,
    updateTime: Math.max(startedAt, endedAt, changes.name ? 0 : titled, changes.updatedAt ?? 0),
    folderId: changes.folderId ?? null,
    starred: changes.starred ?? false,
    targetLangList: meeting.targets,
    modeCode,
    scenarioCode,
    speechShareMode: scenarioCode === 'speech_share',
    localMultiTargetMode: modeCode === 'multi_target' && scenarioCode !== 'speech_share',
    diarizationEnabled: meeting.diarizationEnabled,
    detailEditable: endedAt > 0,
    chineseScript: meeting.chineseScript,
  }
}

/** A sentence once for each of its translations; one without any still stands. */
function paragraphsOfSentence(sentence: Sentence, known: TransTaskParagraph, edit?: ParagraphEdit) {
  const { sentenceId, segmentIndex, translations } = sentence
  const targets: [string, string][] = translations.size > 0 ? [...translations] : [['', '']]
  // Edits replace only the shown texts; the originals stay beside them. An edit to an empty text
  // still counts as an edit, since only undefined falls back.
  return targets.map(([targetLang, targetText]): TransTaskParagraph => ({
    ...known,
    sourceText: edit?.sourceText ?? sentence.text,
    sourceTextOriginal: sentence.text,
    sourceEdited: edit?.sourceText !== undefined,
    sourceLang: sentence.lang,
    targetText: edit?.targetTexts.get(targetLang) ?? targetText,
    targetTextOriginal: targetText,
    targetLang,
    startTime: sentence.startMs,
    endTime: sentence.endMs,
    sentenceRefs: [{ sentenceId, segmentIndex }],
  }))
}

/** Every ended sentence as a paragraph. With several target languages, each translation also stands alone. */
export function paragraphsOf(world: World, meeting: Meeting) {
  const speakers = speakersOf(world, meeting.id)
  const edits = allEdits(world).get(meeting.id)
  // The position in this list is the key under which edits are stored, so the order of sentences
  // has to stay the same.
  const groups = meeting.sentences().map((sentence, paragraphOrder) => {
    // Record 7 and order 12 give paragraph id 70,012. Ids of different records stay apart as long
    // as a record has at most 10,000 paragraphs.
    const known = {
      transTaskId: meeting.id,
      paragraphId: meeting.id * 10_000 + paragraphOrder,
      paragraphOrder,
      speakerId: speakerOf(speakers, sentence, sentence.speaker),
    }
    return paragraphsOfSentence(sentence, known, edits?.get(paragraphOrder))
  })
  const hasManyTargets =
    meeting.modeCode === 'multi_target' ||
    meeting.scenarioCode === 'speech_share' ||
    meeting.targets.length > 1
  // Each group has at least one paragraph, so taking the first is sound. The second list drops
  // those without a target language.
  return {
    paragraphList: groups.map(([first]) => first!),
    multiTargetParagraphList: hasManyTargets ? groups.flat().filter(({ targetLang }) => targetLang) : [],
  }
}

export const fullRecord = (world: World, meeting: Meeting) => ({
  ...listedRecord(world, meeting),
  ...paragraphsOf(world, meeting),
})

/** The keyword stands in the title or in what was said, in whatever letter case. */
export function matchesKeyword(world: World, meeting: Meeting, keyword: string): boolean {
  const wanted = keyword.toLowerCase()
  // The default covers a paragraph text that is undefined.
  const holds = (text = ''): boolean => text.toLowerCase().includes(wanted)
  // The title is tried first, which spares building the sentences when it matches.
  if (holds(listedRecord(world, meeting).name)) return true
  const edits = allEdits(world).get(meeting.id)
  // Edited texts are searched in place of the originals they replace. The search stops at the
  // first match, and the empty object will do because only the two texts are read.
  return meeting
    .sentences()
    .some((sentence, order) =>
      paragraphsOfSentence(sentence, {}, edits?.get(order)).some(
        ({ sourceText, targetText }) => holds(sourceText) || holds(targetText),
      ),
    )
}
