import { existsSync } from 'node:fs'
import { relative } from 'node:path'
import type { Plugin } from 'vitest/config'
import { linksOf } from './rooms.ts'

/** What such a file becomes depends on other files: on which exist, or on a type that is imported. */
const DEPENDS_ON_OTHERS = /import\.meta\.glob|define(Props|Emits)<(?!\{)/

/** A cached module holds the paths of its imports, so it must be made anew when one of them moves. */
export function testCachePlugin(): Plugin {
  return {
    name: 'rovuze-test-cache',
    configureVitest({ experimental_defineCacheKeyGenerator: defineKey }) {
      defineKey(({ id, sourceCode }) => {
        if (id.includes('/node_modules/') || !existsSync(id)) return undefined
        if (DEPENDS_ON_OTHERS.test(sourceCode)) return false
        return linksOf(relative('.', id))
          .map(({ to }) => to)
          .join()
      })
    },
  }
}
