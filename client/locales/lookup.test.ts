import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { computed } from 'vue'
import type { MessageKey } from './keys'

// Read from disk here for the first time: a test has less patience than a file.
await import('.')

/** Every test opens a window of its own: the language is chosen when the module loads. */
async function openWindow(stored: string | null = null, languages: string[] = ['en-GB']) {
  if (stored) localStorage.setItem('app_locale', stored)
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)
  vi.resetModules()
  return import('.')
}

beforeEach(() => {
  localStorage.clear()
  document.documentElement.lang = 'en'
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('the current language', () => {
  it('is chosen without leaving a trace, and stored once the user picks one', async () => {
    const { getCurrentLocale, setLocale } = await openWindow(null, ['de-AT'])
    expect(getCurrentLocale()).toBe('de-DE')
    expect([localStorage.getItem('app_locale'), document.documentElement.lang]).toEqual([null, 'en'])

    setLocale('fr-FR')
    expect(getCurrentLocale()).toBe('fr-FR')
    expect([localStorage.getItem('app_locale'), document.documentElement.lang]).toEqual(['fr-FR', 'fr-FR'])
  })

  it('still changes where the browser forbids storage', async () => {
    const { getCurrentLocale, setLocale } = await openWindow()
    vi.spyOn(console, 'warn').mockReturnValue()
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('denied', 'SecurityError')
    })
    setLocale('ja-JP')
    expect([getCurrentLocale(), document.documentElement.lang]).toEqual(['ja-JP', 'ja-JP'])
  })

  it('renews what shows a text: English until the texts are there, then the language', async () => {
    const { loadLocale, setLocale, t } = await openWindow()
    const shown = computed(() => t('campaign.bonus'))
    expect(shown.value).toBe('Bonus credit')
    setLocale('zh-CN')
    expect(shown.value).toBe('Bonus credit')
    await loadLocale()
    expect(shown.value).toBe('本次赠送')
    setLocale('en-US')
    expect(shown.value).toBe('Bonus credit')
    setLocale('zh-CN')
    expect(shown.value).toBe('本次赠送')
  })

  it('stays while the texts of the one that was picked can’t be had, and follows the last pick', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    let isOnline = false
    vi.doMock('./catalogues', async (original) => {
      const catalogues = await original<typeof import('./catalogues')>()
      const fetchTexts: typeof catalogues.fetchTexts = (locale, part) =>
        isOnline || locale === 'en-US'
          ? catalogues.fetchTexts(locale, part)
          : Promise.reject(new Error('offline'))
      return { ...catalogues, fetchTexts }
    })
    onTestFinished(() => void vi.doUnmock('./catalogues'))
    const { chooseLocale, getCurrentLocale, t } = await openWindow()
    expect([await chooseLocale('zh-CN'), getCurrentLocale(), localStorage.length]).toEqual([
      false,
      'en-US',
      0,
    ])
    isOnline = true
    expect(await Promise.all([chooseLocale('de-DE'), chooseLocale('zh-CN')])).toEqual([true, true])
    expect([getCurrentLocale(), t('campaign.bonus')]).toEqual(['zh-CN', '本次赠送'])
  })

  it('can have every language in memory', { timeout: 30_000 }, async () => {
    const { loadLocale, ownMessage, SUPPORTED_LOCALES } = await openWindow()
    for (const locale of SUPPORTED_LOCALES) {
      await loadLocale(locale)
      expect(ownMessage('onboarding.translation.voiceGuide', locale)).not.toBeNull()
    }
  })
})

describe('looking up a message', () => {
  it('falls back to English, while the existence test and the own text do not', async () => {
    const { hasMessage, loadLocale, ownMessage, t } = await openWindow('zh-CN')
    await loadLocale()
    const key = 'language.languagesCompact.az'
    expect([t(key), hasMessage(key), ownMessage(key)]).toEqual(['Azeri', false, null])
    expect([hasMessage(key, 'en-US'), ownMessage(key, 'en-US')]).toEqual([true, 'Azeri'])
  })

  it('gives an unknown key, a group and an inherited name back as they are', async () => {
    const { hasMessage, t } = await openWindow()
    for (const key of ['language.languages.xx', 'common', 'common.toString', '']) {
      expect([t(key as MessageKey), hasMessage(key as MessageKey)]).toEqual([key, false])
    }
  })

  it('fills placeholders once, and a missing value with nothing', async () => {
    const { t, textAround } = await openWindow()
    expect(t('enterpriseSetup.progress', { done: 0, total: 4, other: 1 })).toBe('0/4 steps completed')
    expect(t('callLink.peerJoinedCall', { name: '{name} $& | x' })).toBe('{name} $& | x joined the call')
    expect(t('callLink.peerJoinedCall')).toBe(' joined the call')
    expect(t('callLink.peerJoinedCall', { name: null })).toBe(' joined the call')
    expect(textAround('createOrg.tip3', 'link')).toEqual(['For more information, please check the ', '.'])
  })

  it('chooses between two forms by the count, however it is given', async () => {
    const { t } = await openWindow()
    const seats = (count: number): string => t('costTable.workspace.seatCount', count)
    expect([0, 1, -1, 2, 7].map(seats)).toEqual(['0 seats', '1 seat', '-1 seat', '2 seats', '7 seats'])
    expect(t('settingsUsage.meetings', { count: 1 }, 1)).toBe('1 meeting')
    expect(t('settingsStorage.confirmBody', { count: 1, size: '2 MB' })).toBe(
      'Delete 1 recording (2 MB) from this device? This cannot be undone.',
    )
    expect(t('settingsStorage.confirmBody', { count: '1,024', size: '2 GB' }, 1024)).toContain(
      'Delete 1,024 recordings (2 GB)',
    )
  })
})

it('looks a screen’s own table up in the same way', async () => {
  const { createMessageScope, setLocale, SUPPORTED_LOCALES } = await openWindow()
  const english = { desktop: { current: 'Current: {device}', done: 'Done' } }
  const tables = Object.fromEntries(SUPPORTED_LOCALES.map((locale) => [locale, english]))
  const text = createMessageScope<typeof english>({
    ...(tables as Record<(typeof SUPPORTED_LOCALES)[number], typeof english>),
    'de-DE': { desktop: { current: 'Aktuell: {device}' } } as typeof english,
  })
  setLocale('de-DE')
  expect([text('desktop.current', { device: 'Mic' }), text('desktop.done')]).toEqual(['Aktuell: Mic', 'Done'])
})
