/** The floating window's place, kept from run to run. */
import { readFileSync, writeFileSync } from 'node:fs'
import type { PipBounds } from '@shared/desktop/floatingWindow'
import { parseBounds } from './bounds'

const WRITE_DELAY_MS = 300

export function createSavedBounds(file: string) {
  let bounds: PipBounds | null | undefined
  let timer: NodeJS.Timeout | undefined

  function readFile(): PipBounds | null {
    try {
      return parseBounds(JSON.parse(readFileSync(file, 'utf8')))
    } catch {
      return null // never opened yet, or a damaged file
    }
  }

  /** Writes at once, because the application may be quitting. */
  function save(newest: PipBounds): void {
    clearTimeout(timer)
    bounds = newest
    try {
      writeFileSync(file, JSON.stringify(newest))
    } catch (error) {
      console.warn('[desktopPip] Persist bounds failed:', error)
    }
  }

  return {
    read: (): PipBounds | null => (bounds === undefined ? (bounds = readFile()) : bounds),
    save,
    /** A resize brings new bounds with every frame. Only its last are written. */
    saveSoon(newest: PipBounds): void {
      clearTimeout(timer)
      bounds = newest
      timer = setTimeout(save, WRITE_DELAY_MS, newest)
    },
  }
}
