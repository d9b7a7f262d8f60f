export interface ReportColumn<Row> {
  /** Also the name of the slot that draws its cells, where a text isn't enough. */
  key: string
  title: string
  /** Percent of the table; without it, what is left. */
  width?: number
  /** What the user can narrow it to. */
  leastPx: number
  text?: (row: Row) => string
  isNumber?: boolean
  /** Its title is only heard. */
  isUntitled?: boolean
}
