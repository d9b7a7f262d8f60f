import type { Locale } from './choice'
import bootFailure from './en-US/bootFailure'
import type { MessageCatalogue } from './keys'

/** One language's texts by their whole dotted key. */
export type Texts = ReadonlyMap<string, string>

/** A language arrives in two parts: what the first screen shows, and all the rest. */
export const TEXT_PARTS = ['first', 'later'] as const
/** `guest` is a small piece of the rest, ahead of it. */
export type TextPart = (typeof TEXT_PARTS)[number] | 'guest'

const LOADERS = import.meta.glob<readonly MessageCatalogue[]>(
  ['./*/first.ts', './*/later.ts', './*/guest.ts'],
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
  return new Map(files.flatMap((file) => [...flattenMessages(file)]))
}
