/** Finds texts that code may show before they are loaded. */
import { readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { FIRST_SCREEN } from './firstScreenScript'
import { linksOf } from './rooms'

/** What is imported inside one of these calls arrives together with the remaining texts. */
const WAITING_CALL =
  /\b(?:loadLater|loadDialog|loadSection|fetchAhead|addPage|addGlobalDialog|deferSetup|withAllTexts)(?:<[^(]*>)?\(/g
/** A dotted name in quotes, or the fixed start of one in a template. */
const KEY = /['`](\w+\.[\w.-]*)(\$\{|['`])/g

const NAMED_LINK = /^\s*(import|export) \{([^}]*)\}/

export function isInsideWaitingCall(source: string, position: number): boolean {
  return [...source.slice(0, position).matchAll(WAITING_CALL)].some((call) => {
    let depth = 1
    for (const letter of source.slice(call.index + call[0].length, position)) {
      if (letter === '(') depth += 1
      if (letter === ')') depth -= 1
      if (depth === 0) return false
    }
    return true
  })
}

/** Those of the keys that a source names: whole, by their branch, or by the start of a template. */
export function keysNamedIn(source: string, keys: readonly string[]): string[] {
  return [...source.matchAll(KEY)].flatMap(([, name = '', end]) => {
    const start = end === '${' || name.endsWith('.') ? name : `${name}.`
    return keys.filter((key) => key === name || key.startsWith(start))
  })
}

/** The code that can run before the remaining texts are there, by file. */
function readEarlyCode(): Map<string, string> {
  const sources = new Map(FIRST_SCREEN.map((file) => [file, readFileSync(file, 'utf8')]))
  const importedNames = new Set<string>()
  const importedWhole = new Set<string>()
  const count = (): number => sources.size + importedNames.size + importedWhole.size
  // An index passes on only what somebody imports, so each round can open more of it.
  for (let known = 0; known < count();) {
    known = count()
    for (const [file, source] of sources) {
      for (const { to, erased, lazy, at } of linksOf(file)) {
        if (erased || !/\.(ts|vue)$/.test(to) || to.startsWith('client/locales/')) continue
        if (lazy && isInsideWaitingCall(source, at)) continue
        const [, verb, list] = (lazy ? null : NAMED_LINK.exec(source.slice(at))) ?? []
        const names: string[] = list?.match(/\w+/g) ?? []
        const isUnused = verb === 'export' && !names.some((name) => importedNames.has(name))
        if (isUnused && !importedWhole.has(file)) continue
        for (const name of names)
          if (name !== 'default' && name !== 'as' && name !== 'type') importedNames.add(name)
        if (!list) importedWhole.add(to)
        if (!sources.has(to)) sources.set(to, readFileSync(to, 'utf8'))
      }
    }
  }
  return sources
}

/** For each of the keys that is used too early, a file that does so. */
export function findEarlyUses(laterKeys: readonly string[]): Map<string, string> {
  return new Map(
    [...readEarlyCode()].flatMap(([file, source]) =>
      keysNamedIn(source, laterKeys).map((key) => [key, file] as const),
    ),
  )
}

const keysOf = (tree: object, path = ''): string[] =>
  Object.entries(tree).flatMap(([name, entry]) =>
    typeof entry === 'string' ? [path + name] : keysOf(entry as object, `${path}${name}.`),
  )

async function readKeys(part: 'first' | 'later'): Promise<string[]> {
  const address = pathToFileURL(`client/locales/en-US/${part}.ts`).href
  const files = (await import(address)) as { default: object[] }
  return files.default.flatMap((file) => keysOf(file))
}

export async function checkTexts(): Promise<string[]> {
  const [first, later] = await Promise.all([readKeys('first'), readKeys('later')])
  const seen = new Set<string>()
  const twice = [...first, ...later].filter((key) => seen.size === seen.add(key).size)
  return [
    ...twice.map((key) => `${key} stands in two files`),
    ...[...findEarlyUses(later)].map(
      ([key, file]) =>
        `${file} may show ${key} before it is loaded: load the file with loadLater or withAllTexts, or move the text to en-US/entries.ts`,
    ),
  ]
}
