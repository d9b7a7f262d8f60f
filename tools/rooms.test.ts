import { expect, it } from 'vitest'
import { findCycles, mayImport, usesFrontDoor } from './rooms'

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

it('lets one feature see another only through its index', () => {
  expect(usesFrontDoor('client/features/home/A.vue', 'client/features/transcript/index.ts')).toBe(true)
  expect(usesFrontDoor('client/features/home/A.vue', 'client/features/transcript/Viewport.vue')).toBe(false)
})

it('finds a ring of imports', () => {
  const graph = new Map([
    ['a', ['b']],
    ['b', ['c']],
    ['c', ['b']],
  ])
  expect(findCycles(graph)).toEqual([['b', 'c', 'b']])
})
