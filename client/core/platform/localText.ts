/** Reads of the browser's storages that answer "nothing" where the browser denies them. */

function readText(storage: () => Storage, key: string): string | null {
  try {
    return storage().getItem(key)
  } catch {
    // A denied storage holds nothing for us.
    return null
  }
}

function writeText(storage: () => Storage, key: string, value: string): boolean {
  try {
    storage().setItem(key, value)
    return true
  } catch {
    // Denied or full: the caller's mark is only lost.
    return false
  }
}

export const readLocalText = (key: string): string | null => readText(() => localStorage, key)
export const readTabText = (key: string): string | null => readText(() => sessionStorage, key)
export const writeLocalMark = (key: string, value: string): boolean =>
  writeText(() => localStorage, key, value)
export const writeTabMark = (key: string, value: string): boolean =>
  writeText(() => sessionStorage, key, value)
