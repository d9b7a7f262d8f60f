/** For steps that the screen can do without. */
export const logFailure =
  (what: string) =>
  (error: unknown): void =>
    console.warn(`[HomePage] ${what} failed:`, error)
