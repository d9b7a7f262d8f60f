/*
 * Drives the loading of the voice catalogue through its public functions, with the request itself
 * replaced. The catalogue is kept in its module and outlives a test, so the first test loads for
 * one region and the second for the other, which must still be empty. After each test the clock,
 * the mocks and the interface language are put back.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { setLocale } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { CALL_CATALOG } from '../testing/fakeCallService'
import { loadCallLinkTtsCatalog } from './catalog'
import { callLinkVoiceHintKey, getCallLinkVoices } from './voices'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  setLocale('en-US')
})

it('says what is missing until there is a catalogue, shares and spares requests, and keeps the last good one', async () => {
  vi.useFakeTimers()
  const ask = vi
    .spyOn(callLinkApi, 'getTtsCatalog')
    .mockResolvedValue({ ...CALL_CATALOG, scope: 'speechShare' })
  const hint = () => callLinkVoiceHintKey({ voices: [] }, 'cn')
  expect(hint()).toBe('callLink.loading')
  await Promise.all([loadCallLinkTtsCatalog('cn'), loadCallLinkTtsCatalog('cn')])
  expect([hint(), ask.mock.calls.length]).toEqual(['common.loadFailed', 1])

  ask.mockResolvedValueOnce(CALL_CATALOG).mockRejectedValue(new Error('offline'))
  // A failed load isn't fresh, so the first row asks again. After 10,000 ms its catalogue is still
  // fresh; after 16,000 it isn't, and the third request fails while the four voices stay.
  for (const [waitMs, requests] of [
    [0, 2],
    [10_000, 2],
    [6000, 3],
  ] as const) {
    vi.advanceTimersByTime(waitMs)
    await loadCallLinkTtsCatalog('cn')
    expect([ask.mock.calls.length, getCallLinkVoices('en', 'cn').length]).toEqual([requests, 4])
  }
  expect([hint(), getCallLinkVoices('en', 'global')]).toEqual(['callLink.captionOnlyLanguage', []])
})

it('drops the answer for an interface language that was left, and asks again', async () => {
  const ask = vi.spyOn(callLinkApi, 'getTtsCatalog').mockResolvedValue(CALL_CATALOG)
  const loading = loadCallLinkTtsCatalog('global')
  // Changed while the request is running: its answer is dropped, and settling starts the second
  // request.
  setLocale('de-DE')
  expect(await loading).toBeNull()
  await expect.poll(() => getCallLinkVoices('en', 'global')).toHaveLength(4)
  expect(ask).toHaveBeenCalledTimes(2)
})
