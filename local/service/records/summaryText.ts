/** A summary made from what a record says: a few of its sentences, in the language that was asked for. */
import type { TransTaskParagraph } from '../../../src/shared/service/records'
import { SCRIPT, textOf, type Turn } from '../live/script'
import { DEFAULT_SPEAKER, speakersOf } from '../speakers'
import type { World } from '../world'
import { type Block, toMarkdown } from './files/blocks'
import type { Meeting } from './meetings'
import { paragraphsOf } from './record'

const KEY_POINTS = 5
const CLOSING_SENTENCES = 2

const KEY_POINTS_HEADING: Turn['text'] = {
  en: 'Key points',
  zh: '要点',
  'zh-TW': '要點',
  ja: '要点',
  ko: '주요 내용',
  de: 'Kernpunkte',
  fr: 'Points clés',
  es: 'Puntos clave',
  it: 'Punti chiave',
  pt: 'Pontos principais',
  ru: 'Главное',
  ar: 'النقاط الرئيسية',
}
const CLOSING_HEADING: Turn['text'] = {
  en: 'In closing',
  zh: '结语',
  'zh-TW': '結語',
  ja: 'まとめ',
  ko: '마무리',
  de: 'Zum Schluss',
  fr: 'Pour conclure',
  es: 'Para terminar',
  it: 'In conclusione',
  pt: 'Para terminar',
  ru: 'В заключение',
  ar: 'في الختام',
}

/** What the record calls the speaker of a paragraph; empty where it tells no speakers apart. */
export function speakerName(world: World, meeting: Meeting, speakerId = ''): string {
  if (!meeting.diarizationEnabled || !speakerId) return ''
  const alias = speakersOf(world, meeting.id).profiles.find((one) => one.speakerId === speakerId)?.alias
  // A speaker without an alias is named by id: `2` becomes `Speaker 2`.
  return alias ?? (speakerId === DEFAULT_SPEAKER ? 'Default Speaker' : `Speaker ${speakerId}`)
}

/** A sentence that was corrected, and has no translation into the language, stays as it is. */
function inLanguage(
  { sourceText = '', sourceLang = '', targetText, targetLang }: TransTaskParagraph,
  lang: string,
) {
  // The spoken text comes first, then the paragraph's own translation, and last the script, which
  // is searched for exactly the same sentence.
  if (sourceLang === lang) return sourceText
  if (targetLang === lang && targetText) return targetText
  const turn = SCRIPT.find((one) => textOf(one, sourceLang) === sourceText)
  return turn ? textOf(turn, lang) : sourceText
}

export function writeSummary(world: World, meeting: Meeting, lang: string): string {
  const { paragraphList } = paragraphsOf(world, meeting)
  // `textOf` takes a whole turn, so the heading is wrapped in one whose speaker and side play no
  // part.
  const heading = (text: Turn['text']): Block => ({
    kind: 'heading',
    text: textOf({ speaker: '', side: 0, text }, lang),
  })
  const item = (paragraph: TransTaskParagraph): Block => {
    const name = speakerName(world, meeting, paragraph.speakerId)
    return { kind: 'item', text: `${name && `${name}: `}${inLanguage(paragraph, lang)}` }
  }
  // For a repeated text the map keeps the place of the first paragraph but the object of the last.
  // That matters below, where `includes` compares objects: from A, B, C, A the closing takes C and
  // the last A, and B alone is left as a candidate.
  const different = [...new Map(paragraphList.map((one) => [one.sourceText, one])).values()]
  // With three paragraphs or more the last two close the summary. With fewer there is no closing
  // part, and they all stay candidates for the key points.
  const closing = paragraphList.length > CLOSING_SENTENCES ? paragraphList.slice(-CLOSING_SENTENCES) : []
  const candidates = different.filter((one) => !closing.includes(one))
  // Picks the five longest by source text; among equals the earlier wins, as the sort is stable.
  // `toSorted` leaves `candidates` in the order of the record, and filtering that list below puts
  // the key points back into it.
  const longest = candidates
    .toSorted((a, b) => b.sourceText!.length - a.sourceText!.length)
    .slice(0, KEY_POINTS)
  return toMarkdown([
    heading(KEY_POINTS_HEADING),
    ...candidates.filter((one) => longest.includes(one)).map(item),
    ...(closing.length > 0 ? [heading(CLOSING_HEADING), ...closing.map(item)] : []),
  ])
}
