import { safeStat } from '../disk/files'
import { FILE_ENDINGS } from '../disk/layout'
import { isMissing, storageUnavailable } from '../errors'
import type { Library } from './library'

interface SizeOptions {
  /** A listing of the library; what it lacks isn't looked for. */
  names?: ReadonlySet<string>
  /** Leaves out a file that can't be measured. */
  tolerant?: boolean
  /** The name of a file that is measured already. */
  except?: string
}

/** The bytes of a recording's files. */
export async function size(library: Library, id: string, options: SizeOptions = {}): Promise<number> {
  const { names, tolerant = false, except } = options
  let bytes = 0
  for (const ending of FILE_ENDINGS) {
    const name = id + ending
    if (name === except || names?.has(name) === false) continue
    try {
      bytes += (await safeStat(library.path(id, ending))).size
    } catch (error) {
      if (!isMissing(error) && (!tolerant || storageUnavailable(error))) throw error
    }
  }
  return bytes
}
