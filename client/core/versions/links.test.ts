/*
 * Checks which addresses openUrlInOtherBrowser lets through, and that window.open is called from
 * within a timer.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { openUrlInOtherBrowser } from './links'

afterEach(() => vi.restoreAllMocks())

it.each([
  ['https://example.com/terms', true],
  ['mailto:help@example.com', true],
  ['javascript:alert(1)', false],
  [' JaVa\tScript:alert(1)', false],
  ['data:text/html,hello', false],
  ['file:///etc/passwd', false],
])('opens %j: %s', async (address, isOpened) => {
  // A window object must come back, since null counts as blocked and would reject even a permitted
  // address.
  const open = vi.spyOn(window, 'open').mockReturnValue({} as Window)
  const [outcome] = await Promise.allSettled([openUrlInOtherBrowser(address)])
  expect([outcome.status === 'fulfilled', open.mock.calls.length > 0]).toEqual([isOpened, isOpened])
})

it('opens from a timer, the only way that Safari grants after an answer of the service', async () => {
  let isInTimer = false
  const { setTimeout } = globalThis
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((work: () => void) =>
    setTimeout(() => {
      isInTimer = true
      work()
    })) as typeof setTimeout)
  // Outside the timer this gives null, the call rejects and the test fails without an expect.
  vi.spyOn(window, 'open').mockImplementation(() => (isInTimer ? ({} as Window) : null))
  await openUrlInOtherBrowser('https://example.com/invoice.pdf')
})
