import { type GenericSchema, safeParse } from 'valibot'
import { readLocalText } from './localText'

/** The JSON record under a key of local storage; null when it is absent, unreadable or of another shape. */
export function readStored<Stored>(key: string, schema: GenericSchema<unknown, Stored>): Stored | null {
  const text = readLocalText(key)
  if (text === null) return null
  try {
    const { success, output } = safeParse(schema, JSON.parse(text))
    return success ? output : null
  } catch {
    // Not JSON: the next write replaces it.
    return null
  }
}
