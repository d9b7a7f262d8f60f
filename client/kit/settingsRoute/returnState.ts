/** What the settings panel showed when a page was opened from it, kept for the way back. */
export interface RecordsReturnState {
  page: string
  /** Scroll offset in px by view. */
  positions: Map<string, number>
  /** In px; holds the place of the records summary until that has loaded again. */
  recordsHeight: number
  unfoldedRecordsReturn?: boolean
}

let saved: RecordsReturnState | undefined

export function saveRecordsReturnState(
  page: string,
  positions: ReadonlyMap<string, number>,
  recordsHeight = 0,
): void {
  saved = { page, positions: new Map(positions), recordsHeight }
}

export function markRecordsUnfoldedReturn(): void {
  if (saved) saved.unfoldedRecordsReturn = true
}

export function clearRecordsReturnState(): void {
  saved = undefined
}

export function takeRecordsReturnState(): RecordsReturnState | undefined {
  const state = saved
  saved = undefined
  return state
}
