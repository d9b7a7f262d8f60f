export interface FieldTag {
  text: string
  /** Where two tags may have one text. */
  key?: string
  /** Said after the text, such as why it was refused. */
  note?: string
  look?: 'accent' | 'danger' | undefined
  hasStar?: boolean
}
