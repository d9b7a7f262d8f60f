import { beforeEach, expect, it } from 'vitest'
import { sleep } from '@shared/util/time'
import { effectScope, ref, shallowReactive } from 'vue'
import { createUnsentEnds, type UnsentEnd, unsentEnd } from './unsentEnds'

const END: UnsentEnd = { id: 7, accountId: null, identity: 'ada', endedAt: 1 }

let isOnline: boolean
let asked: string[]
beforeEach(() => {
  localStorage.clear()
  isOnline = false
  asked = []
})

function openWindow(name: string) {
  const identity = ref<string | null>('ada')
  const scope = effectScope()
  const ends = scope.run(() =>
    createUnsentEnds({
      storageKey: 'ends',
      schema: unsentEnd,
      identity: () => identity.value,
      delayed: shallowReactive(new Set<UnsentEnd>()),
      async tellService() {
        asked.push(name)
        if (!isOnline) throw new Error('offline')
      },
      isOver: () => false,
      onRefused: () => {},
    }),
  )!
  return { ...ends, identity, close: () => scope.stop() }
}

const lookAgain = (): boolean => window.dispatchEvent(new Event('online'))

it('is sent by one window at a time, which hands it on when it is closed', async () => {
  const [first, second] = [openWindow('first'), openWindow('second')]
  void first.send(END)
  for (const _again of [1, 2]) {
    await sleep(50)
    lookAgain()
  }
  await sleep(50)
  expect(asked).toEqual(['first', 'first', 'first'])
  isOnline = true
  first.close()
  lookAgain()
  await expect.poll(() => asked.slice(3)).toEqual(['second'])
  expect(second.has(7)).toBe(false)
  second.close()
})

it('is sent no more once the person has gone back to the meeting in any window', async () => {
  const [first, second] = [openWindow('first'), openWindow('second')]
  const isOver = first.send(END)
  await expect.poll(() => asked.length).toBe(1)
  second.withdraw(7)
  lookAgain()
  await isOver
  expect(asked).toEqual(['first'])
  first.close()
  second.close()
})
