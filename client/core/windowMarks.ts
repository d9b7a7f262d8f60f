/**
 * Marks by which the windows of one browser know of each other's work. They are held as locks, so the browser
 * itself removes them with their window, even one that crashes.
 */
import { watch } from 'vue'

/** Missing in some phone shells, which have one window only. */
const crossWindowLocks = (): LockManager | undefined => (navigator as { locks?: LockManager }).locks

const warn = (error: DOMException): void =>
  console.warn('[windows] The other windows can’t be told of the work here:', error)

/** Makes an `onLost` for those who only want to know that another window has taken the mark. */
export const ifTaken =
  (onTaken: () => void) =>
  (error: DOMException): void =>
    error.name === 'AbortError' ? onTaken() : warn(error)

/**
 * Returns what takes the mark away. Any number of windows can hold a shared one. When another steals it, `onLost`
 * of everybody who still held it is called with an `AbortError`.
 */
export function holdMark(
  name: string,
  options: LockOptions = { mode: 'shared' },
  onLost: (error: DOMException) => void = warn,
): () => void {
  let letGo = (): void => {}
  const isOver = new Promise<void>((resolve) => (letGo = resolve))
  Promise.race([isOver, crossWindowLocks()?.request(name, options, () => isOver)]).catch(onLost)
  return letGo
}

/** Holds whatever mark the getter names, until it names another or none, or the scope ends. */
export function holdMarkOf(
  getName: () => string | null,
  options?: LockOptions,
  onLost?: (error: DOMException) => void,
): void {
  watch(
    getName,
    (name, _before, onCleanup) => {
      if (name !== null) onCleanup(holdMark(name, options, onLost))
    },
    { immediate: true },
  )
}

async function holdersOf(name: string): Promise<LockInfo[]> {
  const { held = [] } = (await crossWindowLocks()?.query()) ?? {}
  return held.filter((lock) => lock.name === name)
}

/** Whether any window holds the mark, this one included. */
export const isMarkHeld = async (name: string): Promise<boolean> => (await holdersOf(name)).length > 0

/** Whether a window has the mark to itself. */
export const isMarkTaken = async (name: string): Promise<boolean> =>
  (await holdersOf(name)).some(({ mode }) => mode === 'exclusive')
