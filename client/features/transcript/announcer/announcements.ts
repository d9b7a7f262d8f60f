/** What a screen reader is to say of a sentence, once it stands. */
import { langMatches } from '@/realtime/catalogue'
import type { SentenceRecord, TranscriptParagraph } from '@/realtime/results'
import { buildTextLines, sourceLanguage, targetLanguage, type TextSelection } from '../panel/paragraphText'
import type { ChineseScript } from '../text/chineseScript'
import { describeMissedSpeech } from '../text/missedSpeech'

export interface Announcement {
  /** The same as long as the sentence lives. */
  readonly key: string
  readonly text: string
  readonly tag?: string | undefined
  readonly speaker?: string | undefined
  /** The person hears it anyway, or has said it. */
  readonly isHeard?: boolean
}

/**
 * In the reader's language where the panel has it, else as translated. Nothing yet while those words may change.
 * Translations into the languages of `playback` are heard.
 */
export function findAnnouncement(
  sentence: SentenceRecord,
  selection: TextSelection,
  script: ChineseScript,
  readerLanguage: string,
  playback: readonly string[],
): Announcement | null {
  const spoken = sourceLanguage(sentence)
  const translated = selection.audienceLangs?.filter((language) => !langMatches(language, spoken)) ?? [
    targetLanguage(sentence),
  ]
  const offered = {
    mixed: [...translated, spoken],
    'original-only': [spoken],
    'translation-only': translated,
  }[selection.mode]
  const wanted = offered.find((language) => langMatches(language, readerLanguage)) ?? offered[0]
  const lines = buildTextLines({ sentences: [sentence] }, selection, script)
  const line = lines.find(({ language }) => langMatches(language, wanted))
  const piece = line?.pieces[0]
  if (!line || !piece?.isFinal) return null
  const isHeard = line.kind === 'target' && playback.some((language) => langMatches(language, line.language))
  return { key: sentence.key, text: piece.text, tag: line.tag, isHeard }
}

export const announceMissedSpeech = ({ id, missed }: TranscriptParagraph): Announcement | null =>
  missed ? { key: `missed before ${id}`, text: describeMissedSpeech(missed.disconnectedMs) } : null
