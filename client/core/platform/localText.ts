/** Access to the browser's storages that fails nowhere: where the browser denies them, they hold nothing. */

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

function removeText(storage: () => Storage, key: string): void {
  try {
    storage().removeItem(key)
  } catch {
    // Where nothing can be stored, nothing is left to remove.
  }
}

export const readLocalText = (key: string): string | null => readText(() => localStorage, key)
export const readTabText = (key: string): string | null => readText(() => sessionStorage, key)
export const writeLocalMark = (key: string, value: string): boolean =>
  writeText(() => localStorage, key, value)
export const writeTabMark = (key: string, value: string): boolean =>
  writeText(() => sessionStorage, key, value)

export const removeLocalText = (key: string): void => removeText(() => localStorage, key)
export const removeTabText = (key: string): void => removeText(() => sessionStorage, key)
