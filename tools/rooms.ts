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
  tools: ['local', SHARED],
  local: [SHARED, 'src/main', 'src/bridge', 'tools'],
  e2e: ['*'],
}

const IMPORT =
  /(?:^|\n)\s*(import|export)\s+(type\s+)?(?:[^'";]*?\sfrom\s*)?['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]\s*\)|new URL\(\s*['"](\.[^'"\n]+)['"]\s*,\s*import\.meta\.url/g
const ENDINGS = ['', '.ts', '.vue', '.js', '/index.ts']

interface Link {
  to: string
  erased: boolean
  lazy: boolean
}

export function roomOf(file: string): string | undefined {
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

const FEATURE = /^client\/features\/([^/]+)\//
/** An area of the features opens one door to the others: its index. */
export function usesFrontDoor(from: string, to: string): boolean {
  const area = FEATURE.exec(to)?.[1]
  const own = FEATURE.exec(from)?.[1]
  if (!area || !own || area === own) return true
  return to === `client/features/${area}/index.ts`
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

function linksOf(file: string): Link[] {
  const text = readFileSync(file, 'utf8')
  return [...text.matchAll(IMPORT)].flatMap((match) => {
    const specifier = match[3] ?? match[4] ?? match[5]
    const to = specifier ? resolve(file, specifier) : null
    return to ? [{ to, erased: Boolean(match[2]), lazy: !match[3] }] : []
  })
}

/** Import rings among files that are loaded together. Types are erased and lazy imports come later. */
export function findCycles(graph: Map<string, string[]>): string[][] {
  const state = new Map<string, 'open' | 'done'>()
  const path: string[] = []
  const cycles: string[][] = []
  const visit = (file: string): void => {
    state.set(file, 'open')
    path.push(file)
    for (const next of graph.get(file) ?? []) {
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
  const graph = new Map<string, string[]>()
  for (const file of files) {
    const links = linksOf(file)
    for (const { to } of links) {
      if (!mayImport(file, to)) problems.push(`${file} reaches up or across to ${to}`)
      if (!usesFrontDoor(file, to)) problems.push(`${file} passes by the index of ${dirname(to)}`)
    }
    graph.set(
      file,
      links.filter((link) => !link.erased && !link.lazy).map((link) => link.to),
    )
  }
  const rings = findCycles(graph).map(
    (ring) => `import ring: ${ring.map((file) => relative('.', file)).join(' > ')}`,
  )
  return [...new Set([...problems, ...rings])]
}
