import { text, type Fields } from '../http'

/** One language that is spoken in a task, and every translation that is wanted of it. */
export interface Side {
  lang: string
  targets: string[]
}

/** Who speaks first, and who answers. Where one language is spoken, both are the same. */
export type Languages = [Side, Side]

const list = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string' && item !== '') : []

const unique = (languages: string[]): string[] => [...new Set(languages.filter(Boolean))]

function pairOf(value: string): { source: string; target: string } {
  const cut = value.indexOf('-')
  return cut < 0
    ? { source: 'auto', target: value }
    : { source: value.slice(0, cut), target: value.slice(cut + 1) }
}

/** The language that is heard: the stated one, or one that is worth translating into the target. */
const spoken = (source: string, target: string): string => {
  if (source && source !== 'auto') return source
  return target.startsWith('en') ? 'zh' : 'en'
}

function oneWay(source: string, targets: string[]): Languages {
  const lang = spoken(source, targets[0] ?? 'zh')
  const others = targets.filter((target) => target !== lang)
  const side = { lang, targets: others.length > 0 ? others : [lang === 'zh' ? 'en' : 'zh'] }
  return [side, side]
}

/** Everybody speaks one of the languages and reads the others. */
function amongAll(languages: string[]): Languages {
  const first = languages.includes('en') ? 'en' : languages[0]!
  const second = languages.find((lang) => lang !== first)!
  return [first, second].map((lang) => ({
    lang,
    targets: languages.filter((one) => one !== lang),
  })) as Languages
}

/** Reads the languages of a `start` or `resume` in any of the four modes. */
export function languagesOf(start: Fields): Languages {
  const pairs = list(start.transLangList).map(pairOf)
  const ofPairs = pairs.map(({ target }) => target)
  if (start.speechShareMode === true) {
    const main = text(start.speechShareMainTargetLang)
    const audience = list(start.speechShareAudienceTargetLangs)
    const targets = unique([main, ...(audience.length > 0 ? audience : ofPairs)])
    if (targets.length === 0) return oneWay('auto', [])
    // Each viewer reads a language of the list, also the one that happens to be spoken.
    const source = text(start.speechShareSourceLang) || (pairs[0]?.source ?? '')
    const side = { lang: spoken(source, targets[0]!), targets }
    return [side, side]
  }
  const targets = list(start.targetLangs)
  if (start.modeCode === 'multi_target') {
    const languages = unique(targets.length > 0 ? targets : ofPairs)
    return languages.length > 1 ? amongAll(languages) : oneWay('auto', languages)
  }
  if (start.modeCode !== 'one_way' && pairs.length > 1) {
    return pairs.slice(0, 2).map(({ source, target }) => ({
      lang: spoken(source, target),
      targets: [target],
    })) as Languages
  }
  return oneWay(text(start.sourceLang) || (pairs[0]?.source ?? ''), targets.length > 0 ? targets : ofPairs)
}
