/** The one way in which audio components report what went wrong on a user's machine. */
import { isBrowser } from '../../platform/browser'
import { getWebBuildVersion, getWebVersion, getWebVersionCode } from '../../platform/build'
import { isDesktop } from '../../platform/desktop'
import { isAndroidApp, isApp, isIosApp } from '../../platform/plugins'
import { getCurrentRegion } from '../../region/region'
import { sendMonitoringEvent } from '../monitoring/monitoring'
import { pageVisibility, reportableRoutePath } from '../page'
import type { DiagnosticFields } from '../types'
import { sanitizeDiagnosticProperties } from '../values'

/**
 * A report starts with 15 fields of its own, 14 of context and the occurrence index. With the two
 * overflow fields set aside, 18 places remain for the caller's properties.
 */
const MAX_PROPERTIES = 35
const OVERFLOW_PROPERTIES = 2
const MAX_OVERFLOW_LENGTH = 1900
const MAX_EVENTS_PER_KEY = 20
const WINDOW_MS = 60_000

/** Names that are counted apart by the value of one of their properties. */
const KEY_PROPERTY: Record<string, string> = {
  ios_tts_snapshot: 'phase',
  ios_source_snapshot: 'phase',
  ios_clone_snapshot: 'phase',
  android_input_operation: 'operation',
}
/**
 * These names get a fresh count after each window; other names have one count until the page is
 * reloaded.
 */
const WINDOWED_NAMES = new Set([
  ...Object.keys(KEY_PROPERTY),
  'android_input_devices',
  'android_input_capture_ready',
])

const counts = new Map<string, { openedAt: number; count: number }>()

/**
 * Returns which occurrence this is, starting at 1. The own-property test keeps a name such as
 * 'constructor' from finding something inherited. Events that lack their key property share one
 * count under "undefined".
 */
function countEvent(name: string, properties: DiagnosticFields): number {
  const keyProperty = Object.hasOwn(KEY_PROPERTY, name) ? KEY_PROPERTY[name] : undefined
  const key = keyProperty ? `${name}:${String(properties[keyProperty])}` : name
  const now = Date.now()
  let entry = counts.get(key)
  // The window runs from its first event and does not slide: opened at 0, it is replaced by the
  // first event at 60,000 ms or later.
  if (!entry || (WINDOWED_NAMES.has(name) && now - entry.openedAt >= WINDOW_MS)) {
    entry = { openedAt: now, count: 0 }
    counts.set(key, entry)
  }
  entry.count += 1
  return entry.count
}

export function buildAudioDiagnosticContext(name: string): DiagnosticFields {
  const visibility = pageVisibility()
  return {
    diagnostic_schema_version: 1,
    diagnostic_name: name,
    region: getCurrentRegion(),
    route_path: reportableRoutePath(),
    page_hidden: visibility === 'hidden',
    visibility_state: visibility,
    is_desktop: isDesktop(),
    is_browser: isBrowser(),
    is_app: isApp(),
    is_ios_app: isIosApp(),
    is_android_app: isAndroidApp(),
    web_version: getWebVersion(),
    web_version_code: getWebVersionCode(),
    web_build_version: getWebBuildVersion(),
  }
}

/** From what must stay a property of its own to what may go into the overflow text first. */
const RANKS = [
  /(^|_)error_(name|code)$/,
  null,
  /^(cached_system_stream|last_valid_system_stream)_/,
  /^(active_stream|cached_microphone_stream)_/,
  /^(selected_microphone|selected_speaker|audio_device_list_has)_/,
]
/**
 * The null entry matches no name; it marks the place, rank 1, of names that fit no pattern.
 */
const UNRANKED = RANKS.indexOf(null)

function rankOf(name: string): number {
  // The first matching pattern wins, so `active_stream_error_name` has rank 0 and not the rank of
  // its stream.
  const rank = RANKS.findIndex((pattern) => pattern?.test(name))
  return rank < 0 ? UNRANKED : rank
}

function foldOverflow(entries: [string, unknown][]): DiagnosticFields {
  let text = ''
  let dropped = 0
  for (const [name, value] of entries) {
    // Separators inside a value become commas, so the text can still be split into pairs: 'a=b;c'
    // is written as 'a,b,c'.
    const pair = `${text && ';'}${name}=${String(value).replace(/[;=]/g, ',')}`
    // A pair that does not fit is counted and skipped, not cut, and shorter ones after it may
    // still go in.
    if (text.length + pair.length > MAX_OVERFLOW_LENGTH) dropped += 1
    else text += pair
  }
  return { diagnostic_overflow: text || null, diagnostic_overflow_dropped_count: dropped }
}

/** The monitoring service takes 35 properties an event; the least telling ones share one text. */
export function packAudioDiagnosticProperties(
  base: DiagnosticFields,
  extra: DiagnosticFields,
): DiagnosticFields {
  const merged = { ...base, ...extra }
  const names = Object.keys(merged)
  if (names.length <= MAX_PROPERTIES) return merged
  const baseNames = Object.keys(base)
  // The sort is stable, so names of equal rank keep the order in which the caller gave them. A
  // name also found in the base counts as base, though its value comes from the extra properties.
  const others = names
    .filter((name) => !Object.hasOwn(base, name))
    .toSorted((one, other) => rankOf(one) - rankOf(other))
  // Base names are never folded, so a base of 33 or more leaves no room and sends all the others
  // to the text.
  const room = Math.max(0, MAX_PROPERTIES - baseNames.length - OVERFLOW_PROPERTIES)
  const pick = (chosen: string[]): [string, unknown][] => chosen.map((name) => [name, merged[name]])
  return {
    ...Object.fromEntries(pick([...baseNames, ...others.slice(0, room)])),
    ...foldOverflow(pick(others.slice(room))),
  }
}

export function reportAudioDiagnostic(name: string, properties: DiagnosticFields = {}): void {
  try {
    // Counted before the context is built, so a report over the limit costs little more than a map
    // lookup.
    const occurrence = countEvent(name, properties)
    if (occurrence > MAX_EVENTS_PER_KEY) return
    const base = { ...buildAudioDiagnosticContext(name), diagnostic_occurrence_index: occurrence }
    const extra = sanitizeDiagnosticProperties(properties)
    // Inside the app the properties go out unpacked, however many there are.
    sendMonitoringEvent({
      name,
      type: 'audio_diagnostic',
      group: 'audio',
      properties: isApp() ? { ...base, ...extra } : packAudioDiagnosticProperties(base, extra),
    })
  } catch (error) {
    // Swallowed on purpose: a failing report must not disturb the audio code that called it.
    console.debug('[AudioDiagnostics] report failed:', error)
  }
}
