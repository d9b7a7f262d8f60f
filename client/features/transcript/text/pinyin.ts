/** Readings above Chinese characters. */
import { isChineseLang } from './chineseLanguages'
import { onDemand } from './onDemand'

export interface PinyinSegment {
  readonly text: string
  /** With tone marks; absent on text that isn't Chinese. */
  readonly reading?: string
}

const dictionary = onDemand('The pinyin dictionary', async () => {
  const [{ pinyin }, { Converter }] = await Promise.all([import('pinyin-pro'), import('opencc-js/t2cn')])
  const fromStandard = Converter({ from: 't', to: 'cn' })
  const fromTaiwan = Converter({ from: 'tw', to: 'cn' })
  /** Taiwan's forms would spoil a text that is Simplified already: 显著 is not 显着. */
  const simplify = (text: string): string => (fromStandard(text) === text ? text : fromTaiwan(text))

  return {
    /** The library knows words only in Simplified characters, and a word decides how a character sounds. */
    read(text: string) {
      const characters = Array.from(text)
      const simplified = simplify(text)
      const linesUp = Array.from(simplified).length === characters.length
      const tokens = pinyin(linesUp ? simplified : text, { type: 'all', toneSandhi: false })
      return tokens.map((token, at) => ({ ...token, origin: characters[at] ?? '' }))
    },
  }
})

/** Readings show only on text that no longer changes, and only where they line up with it exactly. */
export function buildPinyinSegments(
  text: string | null | undefined,
  language: string | null | undefined,
  enabled: boolean,
  finalized: boolean,
): PinyinSegment[] {
  const plain = [{ text: text ?? '' }]
  if (!text || !enabled || !finalized || !isChineseLang(language)) return plain
  try {
    const tokens = dictionary.use()?.read(text)
    if (!tokens || tokens.map((token) => token.origin).join('') !== text) return plain
    const segments: { text: string; reading?: string }[] = []
    for (const { origin, pinyin, isZh } of tokens) {
      const last = segments.at(-1)
      if (isZh) segments.push({ text: origin, reading: pinyin })
      else if (last && last.reading === undefined) last.text += origin
      else segments.push({ text: origin })
    }
    return segments
  } catch (error) {
    console.warn('[Transcript] A text has no pinyin', error)
    return plain
  }
}
