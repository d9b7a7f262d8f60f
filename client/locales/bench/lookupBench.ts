/** How long screens take to look their texts up, with our `t` and with that of the usual library. */
import { createI18n } from 'vue-i18n/dist/vue-i18n.mjs'
import { loadLocale } from '../current'
import type { MessageKey } from '../keys'
import { t } from '../lookup'
import first from '../en-US/first'
import later from '../en-US/later'

export interface LookupBenchResult {
  /** ms for a million lookups. */
  readonly ours: number
  readonly library: number
}

/**
 * The shape that both `t` functions are called through, so that the same code measures either.
 */
type Lookup = (key: MessageKey, values?: Record<string, string | number>, count?: number) => string

const LOOKUPS_A_TURN = 100_000
const TURNS = 9
const WARM_UP_TURNS = 3

/** Most texts are plain, as on our screens. */
const PLAIN: readonly MessageKey[] = [
  'common.cancel',
  'common.close',
  'common.back',
  'audioControl.startTranslation',
  'audioSource.title',
  'translatePanel.more',
  'language.chineseScript',
  'profile.nickname',
]
/**
 * The two extra lookups are the texts with values in `showScreen`. Ten a screen make 10,000
 * screens a turn.
 */
const LOOKUPS_A_SCREEN = PLAIN.length + 2

/**
 * Returns the summed length, which gives the lookups a result that is used and lets the two
 * libraries be compared.
 */
function showScreen(lookup: Lookup, count: number): number {
  let length = 0
  for (const key of PLAIN) length += lookup(key).length
  length += lookup('speechShare.languageCounter', { count, max: 9 }).length
  return length + lookup('settingsUsage.meetings', { count }, count).length
}

function time(lookup: Lookup): number {
  const begin = performance.now()
  let length = 0
  for (let screen = 0; screen < LOOKUPS_A_TURN / LOOKUPS_A_SCREEN; screen++) {
    // The count runs from 0 to 8, so that one and many both occur.
    length += showScreen(lookup, screen % 9)
  }
  if (length === 0) throw new Error('no text was found')
  // Scales a turn to a million lookups: 20 ms for 100,000 become 200.
  return ((performance.now() - begin) * 1_000_000) / LOOKUPS_A_TURN
}

/**
 * Sorts a copy. Of nine values it takes the fifth, so a few slow turns don't shift the result.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Both take turns, so that a busy machine slows both. */
export async function runLookupBench(): Promise<LookupBenchResult> {
  await loadLocale('en-US')
  const { global } = createI18n({ legacy: false, locale: 'en-US', messages: { 'en-US': {} } })
  for (const texts of [...first, ...later]) global.mergeLocaleMessage('en-US', texts)
  // Compares total lengths before any timing, so that neither side is measured while finding other
  // texts.
  if (showScreen(t, 2) !== showScreen(global.t, 2)) throw new Error('the texts differ')
  const turns = Array.from({ length: WARM_UP_TURNS + TURNS }, () => [time(t), time(global.t)] as const)
  // Drops the first three of twelve pairs, which ran before the code was warm.
  const measured = turns.slice(WARM_UP_TURNS)
  return {
    ours: median(measured.map(([ours]) => ours)),
    library: median(measured.map(([, library]) => library)),
  }
}
