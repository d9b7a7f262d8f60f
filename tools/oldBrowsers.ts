/**
 * The start-up accepts every browser with cross-window locks, back to Safari 15.4 of March 2022. The type
 * check knows today's platform only, so this finds what is younger in the code that browsers run.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

/** The young array methods (`toSorted`, `findLast` and their kin) are free to use: see `arrayFallbacks.ts`. */
const TOO_YOUNG: [pattern: RegExp, instead: string][] = [
  [/\bURL\.(canParse|parse)\b/, 'parseUrl of @shared/util/url'],
  [/\bAbortSignal\.(any|timeout)\b/, 'an AbortController'],
  [/\bPromise\.(withResolvers|try)\b/, 'new Promise'],
  [/\b(Object|Map)\.groupBy\b|\bArray\.fromAsync\b/, 'a loop'],
  [
    /(?<!\bv)\.(union|intersection|(symmetricD|d)ifference|is(Subset|Superset)Of|isDisjointFrom)\(/,
    'filter and has',
  ],
  [
    /\.(keys|values|entries)\(\)\.(map|filter|find|some|every|reduce|forEach|flatMap|take|drop|toArray)\(|\bIterator\.from\b/,
    'a spread into an array first',
  ],
  [/\(\?<[=!]/, 'a group in place of the lookbehind'],
  [/\bstatic \{/, 'a field initialiser'],
  [/\bRegExp\.escape\b|\.(is|to)WellFormed\(/, 'replace'],
  [/\.(toBase64|toHex|bytes)\(|\bUint8Array\.from(Base64|Hex)\b/, 'btoa, atob or arrayBuffer'],
  [/[pP]arams\.size\b/, 'toString'],
  [/\bResponse\.json\(/, 'new Response'],
  [/\.checkVisibility\(/, 'getClientRects'],
  [/\.requestSubmit\(/, "the form's own handler"],
  [/\.(show|hide|toggle)Popover\(/, "the kit's popup"],
  [/\blight-dark\(/, 'a rule for :root.dark'],
  [/(?<!@supports \(height: |--rv-window-height: )\b\d+[dls]v[hw]\b/, '--rv-window-height'],
]

/** These may be used in a file that also asks whether they are there. */
const OPTIONAL = [
  'requestIdleCallback',
  'startViewTransition',
  'OffscreenCanvas',
  'CompressionStream',
  'DecompressionStream',
  'Segmenter',
  'DurationFormat',
  'userActivation',
  'wakeLock',
]

const COMMENT_LINE = /^\s*(\/\/|\/?\*|<!--)/
const NOT_SHIPPED = /\.test\.ts$|\.d\.ts$|\/(testing|bench)\//

const asksFor = (name: string, source: string): boolean =>
  new RegExp(`typeof [\\w.]*${name}|'${name}' in |${name}\\?[.:]|if \\(!?[\\w.]*${name}\\)`).test(source)

/** One line for each use, beginning with its line number. */
export function findYoungFeatures(source: string): string[] {
  const unasked = OPTIONAL.filter((name) => !asksFor(name, source))
  const rules = [
    ...TOO_YOUNG,
    ...unasked.map((name) => [new RegExp(`\\b${name}[(.]`), 'it only after asking for it'] as const),
  ]
  return source.split('\n').flatMap((line, index) =>
    rules.flatMap(([pattern, instead]) => {
      const found = COMMENT_LINE.test(line) ? null : pattern.exec(line)
      return found ? [`${index + 1}: older browsers lack "${found[0]}"; use ${instead}`] : []
    }),
  )
}

export function checkOldBrowsers(): string[] {
  const listing = ['ls-files', '-co', '--exclude-standard', 'client', 'src/shared']
  return execFileSync('git', listing, { encoding: 'utf8' })
    .split('\n')
    .filter((file) => /\.(ts|vue|js|css)$/.test(file) && !NOT_SHIPPED.test(file) && existsSync(file))
    .flatMap((file) => findYoungFeatures(readFileSync(file, 'utf8')).map((use) => `${file}:${use}`))
}
