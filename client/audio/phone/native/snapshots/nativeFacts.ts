/** Facts of the phone itself inside a snapshot: listed ones only, and only when they have their own type. */
import { fieldsOf } from '@shared/util/record'
import { isNativeFeatureSupported, type NativeFeature } from '@/core/platform'
import { withinTime } from '@shared/util/time'
import { type Fields } from '../fields'

const LIMIT_MS = 1000
const MAX_TEXT_LENGTH = 80

type Read = (value: unknown) => unknown

export const asNumber: Read = (value) => (typeof value === 'number' && Number.isFinite(value) ? value : null)

export const asFlag: Read = (value) => (typeof value === 'boolean' ? value : null)

export const asText: Read = (value) => (typeof value === 'string' ? value.slice(0, MAX_TEXT_LENGTH) : null)

/** A list as JSON, when all that it holds has the right type. */
export const asList =
  (type: 'string' | 'number', length: number): Read =>
  (value) =>
    Array.isArray(value) && value.every((item) => typeof item === type)
      ? JSON.stringify(value.slice(0, length))
      : null

export type FactTable = readonly (readonly [read: Read, ...names: string[]])[]

export function readFacts(answer: unknown, table: FactTable): Fields {
  const facts = fieldsOf(answer)
  return Object.fromEntries(
    table.flatMap(([read, ...names]) => names.map((name) => [`native_${name}`, read(facts[name])])),
  )
}

/** What the phone says in time, as fields of the snapshot; and whether it said anything. */
export async function askPhone(
  feature: NativeFeature,
  ask: () => Promise<unknown> | undefined,
  describe: (answer: unknown) => Fields,
): Promise<Fields> {
  if (!isNativeFeatureSupported(feature)) return { native_status: 'unsupported' }
  try {
    const answer = await withinTime(LIMIT_MS, Promise.resolve(ask()))
    if (answer === undefined) throw new Error('no answer')
    return { native_status: 'available', ...describe(answer) }
  } catch (error) {
    console.debug('[AudioDiagnostics] the phone gave no facts:', error)
    return { native_status: 'unavailable' }
  }
}

export function readTrackSettings(track: MediaStreamTrack | undefined): MediaTrackSettings {
  try {
    return track?.getSettings() ?? {}
  } catch {
    return {} // an ended track may refuse; the snapshot goes on without it
  }
}

/** A report that goes wrong is lost; whoever asked for it never hears of that. */
export const neverFailing =
  <Args extends unknown[]>(report: (...args: Args) => Promise<void>) =>
  async (...args: Args): Promise<void> => {
    try {
      await report(...args)
    } catch (error) {
      console.debug('[AudioDiagnostics] a snapshot was lost:', error)
    }
  }
