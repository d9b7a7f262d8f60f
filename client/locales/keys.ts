import type first from './en-US/first'
import type later from './en-US/later'

/** A nested record of message texts, as the catalogue files hold it. */
export interface MessageCatalogue {
  readonly [name: string]: string | MessageCatalogue
}

/** The dotted paths that lead to a text in a tree. */
export type PathsOf<Tree> = {
  [Name in keyof Tree & string]: Tree[Name] extends string ? Name : `${Name}.${PathsOf<Tree[Name]>}`
}[keyof Tree & string]

type PathsOfEach<Files> = Files extends unknown ? PathsOf<Files> : never

/** Families whose last name comes from the service; a value without a text shows its key. */
type OpenKey =
  | `language.languages.${string}`
  | `language.languagesCompact.${string}`
  | `personalization.sections.${string}`

/** Every key of the English catalogue, so that a misspelt or missing key fails the type check. */
export type MessageKey = PathsOfEach<(typeof first | typeof later)[number]> | OpenKey
