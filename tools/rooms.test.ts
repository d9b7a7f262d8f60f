/*
 * Pins the import rules on sample paths: which room may reach which, what an area offers to
 * others, which names needn't pass through an index, and where imports form a ring. Paths, index
 * text and graph are all handed in, so no source is read from the disk.
 */
import { expect, it } from 'vitest'
import { detourNames, findCycles, mayImport, usesPublicEntry } from './rooms'

it.each([
  ['client/realtime/task/store.ts', 'client/core/http/index.ts', true],
  ['client/core/http/request.ts', 'client/realtime/task/index.ts', false],
  ['client/kit/Dialog.vue', 'client/app/router.ts', false],
  ['client/app/main.ts', 'client/features/home/HomePage.vue', true],
  ['client/core/platform/desktop.ts', 'src/shared/desktopApi.ts', true],
  ['src/main/window.ts', 'client/core/http/index.ts', false],
  ['src/main/window.ts', 'local/desktop/index.ts', false],
])('%s importing %s: %s', (from, to, allowed) => {
  expect(mayImport(from, to)).toBe(allowed)
})

// `install.ts` opens to `client/app` alone, and the depths of `realtime/line` to a file under
// `testing/`.
it.each([
  ['client/features/home/A.vue', 'client/features/transcript/index.ts', true],
  ['client/features/home/A.vue', 'client/features/transcript/Viewport.vue', false],
  ['client/features/home/A.vue', 'client/features/transcript/install.ts', false],
  ['client/app/install.ts', 'client/features/transcript/install.ts', true],
  ['client/app/App.vue', 'client/features/transcript/Viewport.vue', false],
  ['client/realtime/task/store.ts', 'client/realtime/line/index.ts', true],
  ['client/realtime/task/store.ts', 'client/realtime/line/queue/gate.ts', false],
  ['client/realtime/task/testing/fakeWorkers.ts', 'client/realtime/line/worker/gateTable.ts', true],
])('%s seeing %s of an area: %s', (from, to, allowed) => {
  expect(usesPublicEntry(from, to)).toBe(allowed)
})

// A detour needs both files in the same room and the same area. `realtime/line` is an area of its
// own, so the task may go through its index.
it.each([
  ['client/core/http/request.ts', 'client/core/region/index.ts', ['passedOn']],
  ['client/features/home/a/A.vue', 'client/features/home/index.ts', ['passedOn']],
  ['client/features/home/A.vue', 'client/features/transcript/index.ts', []],
  ['client/realtime/task/store.ts', 'client/realtime/line/index.ts', []],
  ['client/kit/toast.ts', 'client/core/region/index.ts', []],
])('%s takes a detour through %s for %j', (from, to, detours) => {
  // Only a declaration counts as the index's own: `declared` follows `export const`, while
  // `passedOn` stands in braces and is reported.
  const index = "export { passedOn } from './a'\nexport const declared = 1"
  expect(detourNames(from, to, ['passedOn', 'declared'], () => index)).toEqual(detours)
})

it('finds a ring of imports, unless a lazy one closes it', () => {
  const link = (to: string, lazy = false) => ({ to, lazy })
  const graph = new Map([
    ['a', [link('b')]],
    ['b', [link('a', true), link('c')]],
    ['c', [link('b')]],
  ])
  // The walk goes a, b, c and skips b's lazy link to a. At c it meets b still open, so the path is
  // cut from b on and closed with b again.
  expect(findCycles(graph)).toEqual([['b', 'c', 'b']])
})
