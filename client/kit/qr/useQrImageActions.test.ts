/*
 * Runs the copy and download actions against replaced versions of `navigator` and checks the
 * result that each reports and the messages that it shows. The platform is mocked without native
 * features, so the paths through the browser's clipboard and share sheet are taken.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toast } from '../toast'
import { useQrImageActions } from './useQrImageActions'

/**
 * Hoisted because the mock's factory uses it; `isApp` reads it on each call, so a test can change
 * it.
 */
const place = vi.hoisted(() => ({ isApp: false }))
vi.mock('@/core/platform', async (original) => ({
  ...(await original<object>()),
  isApp: () => place.isApp,
  isNativeFeatureSupported: () => false,
}))

const actions = () =>
  useQrImageActions({
    // A short but decodable payload: the three bytes 0, 1, 2.
    getDataUrl: () => 'data:image/png;base64,AAEC',
    getFilename: () => 'room-qr.png',
    getFallbackText: () => 'the link',
  })
const works = async (): Promise<void> => {}
/**
 * The name is set on the error because that is how a dismissed share sheet is told from a failure.
 */
const fails = (name: string) => () => Promise.reject(Object.assign(new Error(name), { name }))

beforeEach(() => {
  place.isApp = false
  for (const type of ['success', 'warning'] as const)
    vi.spyOn(toast, type).mockReturnValue({ close: () => {} })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

// The first call marks the actions as busy before it waits for anything, so the second, made in
// the same turn, answers `failed` at once. Without `write`, or when it rejects, the link is copied
// instead.
it.each([
  ['image-copied', { write: works }],
  ['link-copied-fallback', { write: fails('NotAllowedError'), writeText: works }],
  ['link-copied-fallback', { writeText: works }],
  ['failed', { writeText: fails('NotAllowedError') }],
])('a copy ends as %s, and one beside it is refused', async (result, clipboard) => {
  vi.stubGlobal('navigator', { clipboard })
  const { copyQrImage } = actions()
  expect(await Promise.all([copyQrImage(), copyQrImage()])).toEqual([result, 'failed'])
  expect(toast.success).toHaveBeenCalledTimes(result === 'image-copied' ? 1 : 0)
})

// Dismissing the sheet brings no warning, while a real failure does. With an empty `navigator`
// nothing can be shared, and an app doesn't go on to the browser's download.
it.each([
  ['shared', 0, { canShare: () => true, share: works }],
  ['cancelled', 0, { canShare: () => true, share: fails('AbortError') }],
  ['failed', 1, { canShare: () => true, share: fails('DataError') }],
  ['upgrade-required', 1, {}],
])('a download in an older phone app ends as %s', async (result, warnings, navigator) => {
  place.isApp = true
  vi.stubGlobal('navigator', navigator)
  expect(await actions().downloadQrImage()).toBe(result)
  expect(toast.warning).toHaveBeenCalledTimes(warnings)
})
