/** Two people may edit one invoice title: what each of them changed stands, and where both did, they are asked. */
import { hasTaxNumber, tidyTitle, type TitleDraft, withHeaderType } from './titleRules'

const TEXTS_OF_ALL = ['name', 'bank', 'bankAccount'] as const
const TEXTS = [...TEXTS_OF_ALL, 'taxNumber', 'address', 'phone'] as const
export type TitleText = (typeof TEXTS)[number]

/** The title that somebody `saw`, and what they have made of it. */
export interface EditedTitle {
  saw: TitleDraft
  mine: TitleDraft
}

export interface MergedTitle extends EditedTitle {
  /** What somebody else has written where both have changed the text. */
  newer: Partial<Record<TitleText, string>>
}

/** What was changed, laid over the newest title. */
function rebase({ saw, mine }: EditedTitle, newest: TitleDraft): TitleDraft {
  const changes = Object.entries(mine).filter(([field, value]) => value !== saw[field as keyof TitleDraft])
  const title: TitleDraft = { ...newest, ...Object.fromEntries(changes) }
  const { headerType, taxNumber } = title
  // One of the two has made a person of a company, or the reverse, and the other has filled in the old form.
  const fitting = newest.headerType === mine.headerType ? title : withHeaderType(title, headerType)
  return { ...fitting, taxNumber, buyerKind: fitting.buyerKind ?? title.buyerKind ?? mine.buyerKind }
}

/** The same edit as if it had begun from the newest title. */
export function mergeTitle(edit: EditedTitle, newest: TitleDraft): MergedTitle {
  const { saw, mine } = edit
  const title = rebase(edit, newest)
  const asSaved = tidyTitle(mine)
  const isOneForm = [saw, newest].every(({ headerType }) => headerType === mine.headerType)
  const disputed = (isOneForm ? TEXTS : TEXTS_OF_ALL).filter(
    (text) =>
      (text !== 'taxNumber' || hasTaxNumber(title)) &&
      mine[text] !== saw[text] &&
      newest[text] !== saw[text] &&
      newest[text] !== asSaved[text],
  )
  const pick = (from: TitleDraft): MergedTitle['newer'] =>
    Object.fromEntries(disputed.map((text) => [text, from[text]]))
  return { saw: { ...newest, ...pick(saw) }, mine: title, newer: pick(newest) }
}
