/*
 * Switches through the supported locales and checks that the date library knows each pack's name.
 * It keeps its former locale when asked for an unknown one, so a missing import shows.
 */
import dayjs from 'dayjs'
import { expect, it, vi } from 'vitest'
import { chooseLocale, SUPPORTED_LOCALES } from '@/locales'
import { elementPlusLocale } from './elementPlusLocale'

it.each(SUPPORTED_LOCALES)('lets the calendar know the weeks of %s', async (locale) => {
  await chooseLocale(locale)
  const name = () => elementPlusLocale.value.name
  // The pack arrives later than the locale, so the name is read anew at each poll.
  await vi.waitUntil(() => locale.toLowerCase().startsWith(name()))
  expect(dayjs().locale(name()).locale()).toBe(name())
})
