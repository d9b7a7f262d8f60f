/*
 * Checks which way a text takes to the clipboard, by the desktop shell, the Android shell or the
 * page, and what the user is told afterwards. A test puts the shell it needs on the window, and
 * the cleanup takes it away again, so the next one starts without any.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { versionPort } from '@/core/platform'
import { copyTextWithFeedback, normalizeNfc, writeClipboardText } from './clipboard'
import { toast } from './toast'

vi.mock('@/core/versions', () => ({ useVersionStore: () => ({ initVersionInfo: async () => {} }) }))

/**
 * Kept to build the Android version info on, and to be put back after each test.
 */
const plain = versionPort.running
const writeText = vi.fn<(text: string) => Promise<void>>()
vi.stubGlobal('navigator', { clipboard: { writeText }, userAgent: '' })

/**
 * The shell answers with copied; isOffered says whether the running version has the capability at
 * all.
 */
function onAndroid(copied: boolean, isOffered = true) {
  const copyText = vi.fn(async () => ({ copied }))
  window.Capacitor = {
    isNativePlatform: () => true,
    getPlatform: () => 'android',
    Plugins: { RovaraDir: { copyText } },
  }
  versionPort.running = () => ({
    ...plain(),
    platform: 'android',
    nativeCapabilities: { android_text_copy: isOffered },
  })
  return copyText
}

afterEach(() => {
  delete window.desktopAPI
  delete window.Capacitor
  versionPort.running = plain
  writeText.mockReset()
  vi.restoreAllMocks()
})

describe('a text goes to the clipboard', () => {
  it('by the desktop shell, which alone decides', async () => {
    const writeToClipboard = vi.fn(async () => Promise.reject(new Error('locked')))
    window.desktopAPI = { writeToClipboard }
    await expect(writeClipboardText('a')).rejects.toThrow('locked')
    expect(writeText).not.toHaveBeenCalled()
  })

  it('by the Android shell where it offers that, else by the page', async () => {
    expect(onAndroid(true)).not.toHaveBeenCalled()
    await writeClipboardText('a')
    expect(writeText).not.toHaveBeenCalled()
    // A shell that offers the copy but refuses this one is an error, not a reason to turn to the
    // page.
    onAndroid(false)
    await expect(writeClipboardText('a')).rejects.toThrow('Native text clipboard rejected the content')
    expect(writeText).not.toHaveBeenCalled()
    // Without the capability the shell is passed over, though its copyText is there.
    const unused = onAndroid(true, false)
    await writeClipboardText('a')
    expect([unused.mock.calls, writeText.mock.calls]).toEqual([[], [['a']]])
  })
})

it('and the user hears what came of it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Collected in order across the three kinds, so the list also shows that each call says just one
  // thing.
  const said: unknown[] = []
  for (const kind of ['success', 'warning', 'error'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => (said.push([kind, text]), { close: () => {} }))
  }
  expect([await copyTextWithFeedback(''), await copyTextWithFeedback('a')]).toEqual([false, true])
  writeText.mockRejectedValue(new Error('denied'))
  expect(await copyTextWithFeedback('a')).toBe(false)
  expect(said).toEqual([
    ['warning', 'Nothing to copy'],
    ['success', 'Copy successful'],
    ['error', 'Copy failed'],
  ])
})

it('composes accents', () => {
  // The letter e and a combining accent become one character; null gives an empty text.
  expect([normalizeNfc('e\u0301'), normalizeNfc(null)]).toEqual(['\u00e9', ''])
})
