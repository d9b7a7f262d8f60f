/*
 * Connects ports made of plain functions and checks who hears of it: a computed value that asked
 * earlier follows along, and a watcher runs once per connection or undo.
 */
import { expect, it } from 'vitest'
import { computed, effectScope } from 'vue'
import { connectPort, definePort, unconnectedMembers, watchPort } from './port'

const createPort = () => definePort({ name: (): string => 'nobody', count: (): number => 0 })

it('is followed by those who asked before, and an undo takes back only its own members', () => {
  const port = createPort()
  const said = computed(() => `${port.name()} ${port.count()}`)
  expect(said.value).toBe('nobody 0')
  const undo = connectPort(port, { name: () => 'Ada' })
  connectPort(port, { count: () => 2 })
  expect([said.value, unconnectedMembers(port)]).toEqual(['Ada 2', []])

  // This `name` was connected already, so the undo brings back 'Ada', not the default, and the
  // member still counts as connected.
  connectPort(port, { name: () => 'for a moment' })()
  expect([said.value, unconnectedMembers(port)]).toEqual(['Ada 2', []])
  undo()
  expect([said.value, unconnectedMembers(port)]).toEqual(['nobody 2', ['name']])
})

it('never shows a watcher half a connection', () => {
  const port = createPort()
  const seen: string[] = []
  const scope = effectScope()
  scope.run(() => watchPort(port, () => seen.push(`${port.name()} ${port.count()}`)))
  connectPort(port, { name: () => 'Ada', count: () => 2 })()
  scope.stop()
  // The scope has ended, so 'nobody 3' must not appear.
  connectPort(port, { count: () => 3 })
  expect(seen).toEqual(['Ada 2', 'nobody 0'])
})
