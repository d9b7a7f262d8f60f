/** Who has a recording open. Its files are deleted only when they have let go. */
export function createReaders() {
  const readers = new Map<string, Set<Promise<void>>>()
  return {
    /** Gives the function that ends the reading. */
    add(id: string): () => void {
      let end: () => void
      const reader = new Promise<void>((resolve) => (end = resolve))
      const open = readers.get(id) ?? new Set()
      readers.set(id, open.add(reader))
      return () => {
        if (open.delete(reader) && !open.size) readers.delete(id)
        end()
      }
    },

    /** Waits for those that are open now, not for later ones. */
    async waitForReaders(id: string): Promise<void> {
      await Promise.all(readers.get(id) ?? [])
    },
  }
}
