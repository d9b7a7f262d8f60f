/** For a step that must not hold up the ones after it. */
export async function attempt(what: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.warn(`[TransRecord] ${what} failed:`, error)
  }
}
