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
  const open = vi.spyOn(window, 'open').mockReturnValue({} as Window)
  const [outcome] = await Promise.allSettled([openUrlInOtherBrowser(address)])
  expect([outcome.status === 'fulfilled', open.mock.calls.length > 0]).toEqual([isOpened, isOpened])
})
