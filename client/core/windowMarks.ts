/**
 * Marks by which the windows of one browser know of each other's work. They are held as locks, so the browser
 * itself removes them with their window, even one that crashes.
 */
import { watch } from 'vue'

/** Missing in some phone shells, which have one window only. */
const crossWindowLocks = (): LockManager | undefined => (navigator as { locks?: LockManager }).locks

const warn = (error: DOMException): void =>
  console.warn('[windows] The other windows can’t be told of the work here:', error)

/**
 * Returns what takes the mark away. Any number of windows can hold a shared one. Another that is stolen calls
 * `onLost` of its former holder with an `AbortError`.
 */
export function holdMark(
  name: string,
  options: LockOptions = { mode: 'shared' },
  onLost: (error: DOMException) => void = warn,
): () => void {
  let letGo = (): void => {}
  const isOver = new Promise<void>((resolve) => (letGo = resolve))
  crossWindowLocks()
    ?.request(name, options, () => isOver)
    .catch(onLost)
  return letGo
}

/** Holds whatever mark the getter names, until it names another or none, or the scope ends. */
export function holdMarkOf(getName: () => string | null): void {
  watch(
    getName,
    (name, _before, onCleanup) => {
      if (name !== null) onCleanup(holdMark(name))
    },
    { immediate: true },
  )
}

/** Whether any window holds the mark, this one included. */
export async function isMarkHeld(name: string): Promise<boolean> {
  const { held = [] } = (await crossWindowLocks()?.query()) ?? {}
  return held.some((lock) => lock.name === name)
}
