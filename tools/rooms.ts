import { existsSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, normalize, relative } from 'node:path'
import { execFileSync } from 'node:child_process'

/**
 * The rooms of the house, from the ground up. Code may import from its own room and from those below.
 * The client and the shell are two stacks; what both share stands beneath them.
 */
const CLIENT = [
  'client/locales',
  'client/core',
  'client/kit',
  'client/audio',
  'client/realtime',
  'client/features',
  'client/app',
]
const SHARED = 'src/shared'
const ALLOWED_BESIDE: Record<string, string[]> = {
  'src/shared': [],
  'src/bridge': [SHARED],
  'src/main': [SHARED],
  'native-helpers': [],
  tools: ['local', 'native-helpers', SHARED],
  local: [SHARED, 'src/main', 'src/bridge', 'native-helpers', 'tools'],
  e2e: ['*'],
}

const IMPORT =
  /(?:^|\n)\s*(import|export)\s+(type\s+)?(?:[^'";]*?\sfrom\s*)?['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]\s*\)|new URL\(\s*['"](\.[^'"\n]+)['"]\s*,\s*import\.meta\.url/g
const ENDINGS = ['', '.ts', '.vue', '.js', '/index.ts']

export interface Link {
  to: string
  erased: boolean
  lazy: boolean
  /** Where it stands in the file's text. */
  at: number
  /** What a named import takes. */
  names: string[]
}

function roomOf(file: string): string | undefined {
  return [...CLIENT, ...Object.keys(ALLOWED_BESIDE)]
    .filter((room) => file.startsWith(`${room}/`))
    .toSorted((a, b) => b.length - a.length)[0]
}

export function mayImport(from: string, to: string): boolean {
  const [fromRoom, toRoom] = [roomOf(from), roomOf(to)]
  if (!fromRoom || !toRoom || fromRoom === toRoom) return true
  const level = CLIENT.indexOf(fromRoom)
  // A phone exists for tests only.
  if (level >= 0 && to.startsWith('local/phone/') && /\/testing\/|\.test\.ts$/.test(from)) return true
  if (level >= 0) return toRoom === SHARED || (CLIENT.includes(toRoom) && CLIENT.indexOf(toRoom) < level)
  const allowed = ALLOWED_BESIDE[fromRoom] ?? []
  return allowed.includes('*') || allowed.includes(toRoom)
}

const AREA = /^client\/(features\/[^/]+|realtime\/line)(?=\/)/
const areaOf = (file: string): string | undefined => AREA.exec(file)?.[0]

/** Others see an area's index; the start-up also sees its `install.ts`. */
export function usesPublicEntry(from: string, to: string): boolean {
  const area = areaOf(to)
  if (!area || area === areaOf(from) || !from.startsWith('client/')) return true
  if (to === `${area}/install.ts`) return roomOf(from) === 'client/app'
  // Tests of the task run the line's worker without a thread, or put something else in a part's place.
  if (area === 'client/realtime/line' && /\/(testing|bench)\/|\.test\.ts$/.test(from)) return true
  return to === `${area}/index.ts`
}

/**
 * Inside a room or an area, an index only brings along files that nobody asked for. What the index
 * declares itself has no other place to come from.
 */
export function detourNames(from: string, to: string, names: string[], indexSource: () => string): string[] {
  const isOwn = from.startsWith('client/') && roomOf(from) === roomOf(to) && areaOf(from) === areaOf(to)
  if (!isOwn || !to.endsWith('/index.ts')) return []
  return names.filter((name) => !new RegExp(`^export (async )?\\w+ ${name}\\b`, 'm').test(indexSource()))
}

function resolve(from: string, specifier: string): string | null {
  const base = specifier.startsWith('@/')
    ? join('client', specifier.slice(2))
    : specifier.startsWith('@shared/')
      ? join(SHARED, specifier.slice(8))
      : specifier.startsWith('.')
        ? normalize(join(dirname(from), specifier))
        : null
  if (!base) return null
  const path = base.split('?')[0]!
  return (
    ENDINGS.map((ending) => path + ending).find((file) => existsSync(file) && statSync(file).isFile()) ?? null
  )
}

export function linksOf(file: string): Link[] {
  const text = readFileSync(file, 'utf8')
  return [...text.matchAll(IMPORT)].flatMap((match) => {
    const specifier = match[3] ?? match[4] ?? match[5]
    const to = specifier ? resolve(file, specifier) : null
    const list = /^\s*import\s[^{]*\{([^}]*)\}/.exec(match[0])?.[1] ?? ''
    const names = Array.from(list.matchAll(/(?:^|,)\s*(?:type\s+)?(\w+)/g), ([, name = '']) => name)
    return to ? [{ to, erased: Boolean(match[2]), lazy: !match[3], at: match.index, names }] : []
  })
}

/** Import rings, also those of types. A lazy import may close one: two screens can lead to each other. */
export function findCycles(graph: Map<string, Pick<Link, 'to' | 'lazy'>[]>): string[][] {
  const state = new Map<string, 'open' | 'done'>()
  const path: string[] = []
  const cycles: string[][] = []
  const visit = (file: string): void => {
    state.set(file, 'open')
    path.push(file)
    for (const { to: next, lazy } of graph.get(file) ?? []) {
      if (lazy) continue
      if (state.get(next) === 'open') cycles.push([...path.slice(path.indexOf(next)), next])
      else if (!state.has(next)) visit(next)
    }
    path.pop()
    state.set(file, 'done')
  }
  for (const file of graph.keys()) if (!state.has(file)) visit(file)
  return cycles
}

export function checkRooms(): string[] {
  const files = execFileSync('git', ['ls-files', '-co', '--exclude-standard'], { encoding: 'utf8' })
    .split('\n')
    .filter((file) => /\.(ts|vue|js)$/.test(file) && existsSync(file) && roomOf(file))
  const problems: string[] = []
  const graph = new Map<string, Link[]>()
  for (const file of files) {
    const links = linksOf(file)
    for (const { to, names } of links) {
      if (!mayImport(file, to)) problems.push(`${file} reaches up or across to ${to}`)
      if (!usesPublicEntry(file, to)) problems.push(`${file} imports ${to}, which its area doesn't offer`)
      const detours = detourNames(file, to, names, () => readFileSync(to, 'utf8'))
      if (detours.length)
        problems.push(`${file} takes ${detours.join(', ')} through ${to}: import the file itself`)
    }
    graph.set(file, links)
  }
  const rings = findCycles(graph).map(
    (ring) => `import ring: ${ring.map((file) => relative('.', file)).join(' > ')}`,
  )
  return [...new Set([...problems, ...rings])]
}
