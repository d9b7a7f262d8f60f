/**
 * Turns the paragraphs of a transcript into one plain text, while the caller's functions decide
 * what is shown, how text is converted and which speaker prefix is used. For each paragraph the
 * source line comes first, then its translations.
 */
interface Translated {
  targetText?: string | null
  targetLang?: string | null
}

interface CopiedParagraph extends Translated {
  sourceText?: string | null
  sourceLang?: string | null
}

export interface PlainTextOptions<Paragraph> {
  paragraphs: readonly Paragraph[]
  shouldShowSource(paragraph: Paragraph): boolean
  shouldShowTarget(paragraph: Paragraph): boolean
  /** The translations of a paragraph that has several. */
  getVisibleTargets(paragraph: Paragraph): readonly Translated[]
  convertText(text: string, language: string | null | undefined): string
  getSpeakerPrefix(paragraph: Paragraph): string
}

/** The transcript as it is copied: the lines of each paragraph, then an empty one. */
export function buildRecordPlainText<Paragraph extends CopiedParagraph>(
  options: PlainTextOptions<Paragraph>,
): string {
  const { paragraphs, shouldShowSource, shouldShowTarget, getVisibleTargets, convertText } = options
  const line = (text: string | null | undefined, language: string | null | undefined): string =>
    text ? `${convertText(text, language)}\n` : ''

  return paragraphs
    .map((paragraph) => {
      const several = getVisibleTargets(paragraph)
      // A paragraph without a list of translations stands in as its own, since it carries
      // `targetText` and `targetLang` too.
      const targets = several.length === 0 && shouldShowTarget(paragraph) ? [paragraph] : several
      const lines =
        (shouldShowSource(paragraph) ? line(paragraph.sourceText, paragraph.sourceLang) : '') +
        targets.map(({ targetText, targetLang }) => line(targetText, targetLang)).join('')
      // Empty `lines` also suppress the prefix, so a paragraph with nothing to show adds just a
      // line break.
      return `${lines && options.getSpeakerPrefix(paragraph)}${lines}\n`
    })
    .join('')
}
