/**
 * Finds the text being spoken inside the sentences on screen, so that the part that the voice has
 * reached can be highlighted. The spoken text may differ in punctuation, spaces and capitals.
 */
export interface AlignableSentence {
  readonly key: string
  readonly text: string
}

/** Characters of the sentence, and the share of the audio that speaks them. */
export interface SpokenRange {
  start: number
  end: number
  audioStart: number
  audioEnd: number
}

interface Token {
  readonly key: string
  /** In the normalised text. */
  readonly start: number
  readonly end: number
  /** In the sentence's own text. */
  readonly offset: number
  readonly length: number
}

export interface TokenizedText {
  readonly text: string
  readonly tokens: readonly Token[]
  /** 0 and every token end. */
  readonly boundaries: ReadonlySet<number>
  /** Where each sentence's tokens begin. */
  readonly joins: ReadonlySet<number>
}

const SIGN = String.raw`[+\-\u2212]`
const DIGITS = String.raw`\p{Nd}+`
const NUMBER =
  `${SIGN}?(?:${DIGITS}(?:[.,\\uFF0E\\uFF0C\\u066B\\u066C]${DIGITS})*|[.,\\uFF0E\\uFF0C\\u066B]${DIGITS})` +
  `(?:[eE]${SIGN}?${DIGITS})?`
/** Scripts written without spaces: each of their characters is a token. */
const UNSPACED = String.raw`[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]`
const LETTERS = String.raw`(?:(?!${UNSPACED})[\p{L}\p{M}])+`
const WORD = String.raw`${LETTERS}(?:['\u2019]${LETTERS})*(?:\+\+|#)?`
const TOKEN = new RegExp(String.raw`${NUMBER}|${WORD}|[\p{L}\p{M}\p{S}]`, 'gu')

const normalizeToken = (token: string): string =>
  token.toLowerCase().replaceAll('\u2019', "'").replaceAll('\uFF0E', '.').replaceAll('\uFF0C', ',')

export function tokenizeForAlignment(sentences: readonly AlignableSentence[]): TokenizedText {
  const parts: string[] = []
  const tokens: Token[] = []
  const boundaries = new Set([0])
  const joins = new Set<number>()
  let end = 0
  for (const { key, text } of sentences) {
    joins.add(end)
    for (const match of text.matchAll(TOKEN)) {
      const part = normalizeToken(match[0])
      const start = end
      end += part.length
      parts.push(part)
      boundaries.add(end)
      tokens.push({ key, start, end, offset: match.index, length: match[0].length })
    }
  }
  return { text: parts.join(''), tokens, boundaries, joins }
}

/** Empty when the spoken text isn't found, or is found twice. */
export function alignTextToSentences(
  sentences: readonly AlignableSentence[],
  spokenText: string,
  keys: readonly string[],
): Map<string, SpokenRange> {
  const ranges = new Map<string, SpokenRange>()
  if (keys.length === 0) return ranges
  const wanted = new Set(keys)
  const shown = tokenizeForAlignment(sentences.filter((sentence) => wanted.has(sentence.key)))
  const spoken = tokenizeForAlignment([{ key: '', text: spokenText }])
  const from = spoken.text ? findOnlyOccurrence(shown, spoken) : undefined
  if (from === undefined) return ranges

  const { length } = spoken.text
  for (const token of shown.tokens) {
    if (token.start < from || token.end > from + length) continue
    const range = ranges.get(token.key)
    const end = token.offset + token.length
    const audioEnd = (token.end - from) / length
    if (range) Object.assign(range, { end, audioEnd })
    else
      ranges.set(token.key, { start: token.offset, end, audioStart: (token.start - from) / length, audioEnd })
  }
  return ranges
}

function findOnlyOccurrence(shown: TokenizedText, spoken: TokenizedText): number | undefined {
  let found: number | undefined
  for (let at = shown.text.indexOf(spoken.text); at >= 0; at = shown.text.indexOf(spoken.text, at + 1)) {
    if (!fallsOnTokens(shown, spoken, at)) continue
    if (found !== undefined) return undefined
    found = at
  }
  return found
}

/** Both texts have to be cut into the same tokens, except where one sentence ends and the next begins. */
function fallsOnTokens(shown: TokenizedText, spoken: TokenizedText, at: number): boolean {
  const { length } = spoken.text
  if (!shown.boundaries.has(at) || !shown.boundaries.has(at + length)) return false
  for (let inner = 1; inner < length; inner++) {
    const position = at + inner
    if (!shown.joins.has(position) && shown.boundaries.has(position) !== spoken.boundaries.has(inner))
      return false
  }
  return true
}
