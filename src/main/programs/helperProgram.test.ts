/*
 * Lets a mocked utility process die of a fatal error and checks that the caller sees a plain end,
 * not an exception.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import { startHelper } from './helperProgram'

const { fork } = vi.hoisted(() => ({ fork: vi.fn() }))
vi.mock('electron', () => ({ utilityProcess: { fork } }))

it('outlives a script that has run out of memory', async () => {
  const child = new EventEmitter()
  fork.mockReturnValue(child)
  const { ended } = startHelper('recording-m4a.mjs', [])
  // An EventEmitter throws an error that nobody listens to, so this line fails if startHelper has
  // no listener.
  child.emit('error', 'FatalError', 'Allocation failed', '{}')
  // The 5 is not passed on: only a code that the script itself has sent counts, and none came.
  child.emit('exit', 5)
  expect(await ended).toBeNull()
})
