import { productNameIn } from '@shared/productName'
import type { Locale } from './choice'
import bootFailure from './en-US/bootFailure'
import type { MessageCatalogue } from './keys'

/** One language's texts by their whole dotted key. */
export type Texts = ReadonlyMap<string, string>

/** A language arrives in two parts: what the first screen shows, and all the rest. */
export const TEXT_PARTS = ['first', 'later'] as const
/** Small pieces of the rest that come ahead of it, for a call's guest and a presentation's viewer. */
export type GuestPart = 'guest' | 'viewer'
export type TextPart = (typeof TEXT_PARTS)[number] | GuestPart

const LOADERS = import.meta.glob<readonly MessageCatalogue[]>(
  ['./*/first.ts', './*/later.ts', './*/guest.ts', './*/viewer.ts'],
  {
    import: 'default',
  },
)

export function flattenMessages(tree: MessageCatalogue): Texts {
  const texts = new Map<string, string>()
  const collect = (branch: MessageCatalogue, path: string): void => {
    for (const [name, entry] of Object.entries(branch)) {
      if (typeof entry === 'string') texts.set(path + name, entry)
      else collect(entry, `${path}${name}.`)
    }
  }
  collect(tree, '')
  return texts
}

/** What the page says when nothing more can be loaded. */
export const FAILURE_TEXTS = flattenMessages(bootFailure)

export const hasPart = (locale: Locale, part: TextPart): boolean => `./${locale}/${part}.ts` in LOADERS

/** A part that a language doesn't have is empty. */
export async function fetchTexts(locale: Locale, part: TextPart): Promise<Texts> {
  const files = (await LOADERS[`./${locale}/${part}.ts`]?.()) ?? []
  const product = productNameIn(locale)
  const texts = files.flatMap((file) => [...flattenMessages(file)])
  return new Map(texts.map(([key, text]) => [key, text.replaceAll('{product}', product)]))
}
