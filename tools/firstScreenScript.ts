/** Which script the home screen needs before it is usable, and what that weighs. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { brotliCompressSync } from 'node:zlib'
import type { Plugin } from 'vite'

export const FIRST_SCREEN_LIMIT_KB = 300

/** The entry, and the one page that doesn't wait for the remaining texts. */
export const FIRST_SCREEN = ['client/app/main.ts', 'client/features/home/HomePage.vue']
const FIRST_TEXTS = 'client/locales/en-US/first.ts'

/** For each built file, the length of each module in it. */
type Contents = Record<string, Record<string, number>>

/** Beside the build, since it is not served. */
const listOf = (dist: string): string => `${dist}.first-screen.json`
const sourceOf = (id: string): string =>
  relative('.', id.replace('\0', '').replace(/\?.*/, '')).replaceAll('\\', '/')

export function firstScreenPlugin(): Plugin {
  return {
    name: 'rovuze-first-screen',
    writeBundle({ dir = '' }, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const roots = [...FIRST_SCREEN, FIRST_TEXTS]
      const needed = new Set(
        chunks.filter(({ moduleIds }) => moduleIds.some((id) => roots.includes(sourceOf(id)))),
      )
      const contents: Contents = {}
      for (const { fileName, imports, modules } of needed) {
        for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
        contents[fileName] = Object.fromEntries(
          Object.entries(modules).map(([id, { renderedLength }]) => [id, renderedLength]),
        )
      }
      writeFileSync(listOf(dir), JSON.stringify(contents))
    },
  }
}

/** A package, or a folder of ours. */
function contributorOf(id: string): string {
  const packageName = /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1]
  return packageName ?? sourceOf(id).replace(/\/[^/]+$/, '')
}

export interface FirstScreenScript {
  /** Paths within the build. */
  files: string[]
  /** Compressed with Brotli. */
  kilobytes: number
  /** The heaviest first. Each has its part of a file's size by its length there. */
  contributors: [name: string, kilobytes: number][]
}

export function weighFirstScreen(dist: string): FirstScreenScript {
  const contents = JSON.parse(readFileSync(listOf(dist), 'utf8')) as Contents
  const weights = new Map<string, number>()
  let kilobytes = 0
  for (const [file, modules] of Object.entries(contents)) {
    const size = brotliCompressSync(readFileSync(join(dist, file))).length / 1000
    const total = Object.values(modules).reduce((sum, length) => sum + length, 0) || 1
    kilobytes += size
    for (const [id, length] of Object.entries(modules)) {
      const name = contributorOf(id)
      weights.set(name, (weights.get(name) ?? 0) + (size * length) / total)
    }
  }
  return {
    files: Object.keys(contents),
    kilobytes,
    contributors: [...weights].toSorted((a, b) => b[1] - a[1]),
  }
}
