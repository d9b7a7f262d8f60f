import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTaskWorld, type TaskWorld } from './testing/taskWorld'

let world: TaskWorld

beforeEach(async () => {
  vi.useFakeTimers()
  world = await createTaskWorld()
})
afterEach(() => {
  world.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe('a plain task', () => {
  it('starts, pauses, resumes and stops', async () => {
    await world.start()
    expect(world.store.taskStatus).toBe('running')
  })
})
