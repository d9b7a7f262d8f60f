/*
 * Checks how voices are grouped, where their previews are found, how the settings fit into a low
 * window, and how one preview replaces another. Audio creation and toasts are mocked, so no sound
 * or message is real. The English texts are loaded once beforehand, because labels and the failure
 * message are compared literally. Stubbed environment values and fake timers are undone after each
 * test, so that none reaches the next.
 */
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { createPreviewAudio, type PreviewAudio } from '@/audio/preview'
import { loadLocale } from '@/locales'
import { showPlainToast } from '../controls/plainToast'
import { placeInNarrowWindow } from './narrowPlacement'
import { useVoicePreview } from './useVoicePreview'
import { buildTtsVoiceGroupTabs, resolveTtsVoicePreviewUrl } from './voices'

vi.mock('@/audio/preview')
vi.mock('../controls/plainToast')
beforeAll(() => loadLocale('en-US'))
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

it('groups voices only where there is a choice, and counts the ungrouped as Mandarin', () => {
  // Neither voice is Cantonese, so that preference gives way to the first group present, Mandarin,
  // which holds the voice without a group.
  const [dialect, plain] = [{ group: 'dialect' } as const, {}]
  expect(buildTtsVoiceGroupTabs([dialect, plain], 'cantonese')).toMatchObject({
    tabs: [{ label: 'Mandarin' }, { label: 'Dialect' }],
    voices: [plain],
  })
  // A single group offers no tabs, yet is still named as the active one.
  expect(buildTtsVoiceGroupTabs([dialect])).toEqual({ tabs: [], activeTab: 'dialect', voices: [dialect] })
  expect(buildTtsVoiceGroupTabs([dialect, plain], 'dialect', false).voices).toHaveLength(2)
})

it("finds a preview by its address, and by its path on the region's host only without addresses", () => {
  // The surrounding spaces and the closing slash must not reach the finished address.
  vi.stubEnv('VITE_VOICE_PREVIEW_HOST_CN', ' https://assets.example/ ')
  const voice = { targetLanguage: 'de', previewPaths: { de: '/a.mp3' } }
  expect(resolveTtsVoicePreviewUrl(voice, 'cn')).toBe('https://assets.example/a.mp3')
  expect(resolveTtsVoicePreviewUrl(voice, 'global')).toBeNull()
  // Addresses are given but none for German, so the answer is null although host and path would
  // both be there.
  expect(resolveTtsVoicePreviewUrl({ ...voice, previewUrls: { en: 'x' } }, 'cn')).toBeNull()
})

// The room above and below the trigger is 516 and 316 px, then 200 and 360, then 70 and 70. The
// larger side is expected, and below on a tie. In the last row the height may exceed the room on
// either side.
it.each([
  [900, { top: 516, bottom: 584 }, 'top-start', 420],
  [600, { top: 200, bottom: 240 }, 'bottom-start', 344],
  [180, { top: 70, bottom: 110 }, 'bottom-start', 148],
])('fits the voice settings into a window of %d px', (height, trigger, placement, maxHeight) => {
  expect(placeInNarrowWindow(height, trigger)).toEqual({ placement, maxHeight })
})

it('plays one preview at a time, and gives up only one that does not start', async () => {
  vi.useFakeTimers()
  const sounding = new Set<string>()
  vi.mocked(createPreviewAudio).mockImplementation(
    (url = '') =>
      ({
        // 'slow' never settles, like a preview that hangs while loading; the others count as
        // sounding until paused.
        play: () => (url === 'slow' ? new Promise(() => {}) : Promise.resolve(sounding.add(url))),
        pause: () => sounding.delete(url),
        removeAttribute() {},
        addEventListener() {},
        load() {},
      }) as unknown as PreviewAudio,
  )
  const scope = effectScope()
  const preview = scope.run(() => useVoicePreview('[Test]'))!
  void preview.toggle('a', 'slow')
  await preview.toggle('b', 'b')
  await preview.toggle('c', 'c')
  // Runs past the ten-second limit, so a timer left over from 'a' or 'b' would show the toast.
  await vi.advanceTimersByTimeAsync(11_000)
  expect([...sounding]).toEqual(['c'])
  expect(showPlainToast).not.toHaveBeenCalled()

  void preview.toggle('a', 'slow')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(showPlainToast).toHaveBeenCalledExactlyOnceWith('Failed to load')

  await preview.toggle('b', 'b')
  // Gives waiting effects a turn before the scope ends. Afterwards nothing may sound and no timer
  // may remain.
  await vi.advanceTimersByTimeAsync(0)
  scope.stop()
  expect([sounding.size, vi.getTimerCount()]).toEqual([0, 0])
})
