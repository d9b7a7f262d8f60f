export interface FieldTag {
  text: string
  /** Where two tags may have one text. */
  key?: string
  /** Said after the text, such as why it was refused. */
  note?: string
  look?: 'accent' | 'danger' | undefined
  hasStar?: boolean
}

/** Ends a tag that is being typed. Other signs may belong to it. */
export const TYPED_COMMA = /[,，]/
