/*
 * Covers both ways to scan. The first test feeds a fake phone's scanner with texts and failures
 * and looks at the pages opened and the warnings shown. The others mount `useScanCamera` in a
 * small app with a fake camera, whose permission the test grants when it likes, and follow the
 * state of each track.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { createPhone } from '../../../../local/phone'
import { toast } from '@/kit/toast'
import { later } from '../testing/stores'
import { useScanCamera } from './useScanCamera'
import { useSpeechShareQrScanner } from './useSpeechShareQrScanner'

const opened: string[] = []
vi.mock('vue-router', () => ({
  useRouter: () => ({ push: ({ name }: { name: string }) => opened.push(name) }),
}))
vi.mock('@/kit/qr', () => ({ createQrReader: async () => async () => 'ROOM' }))
vi.mock('@/core/platform', async (original) => ({
  ...(await original<object>()),
  isNativeFeatureSupported: (feature: string) => feature === 'android_native_qr_scanner',
}))

beforeEach(() => {
  opened.length = 0
  vi.spyOn(toast, 'warning').mockReturnValue({ close: () => {} })
})
afterEach(() => vi.restoreAllMocks())

// Strings are texts that the scanner reads, objects are its refusals. A code that is no share link
// warns and scans again, so the first row ends at the viewer with one warning. Closing the scanner
// does nothing, a missing camera warns, and another error leads to the page's own scanner.
it.each([
  [['a menu', '/global/speech-share/ROOM'], ['speechShareViewer'], 1],
  [[''], [], 0],
  [[{ code: 'cancelled' }], [], 0],
  [[{ code: 'camera_unavailable' }], [], 1],
  [[new Error('crashed')], ['scanQr'], 0],
])('follows the phone’s scanner through %j', async (scans, pages, warnings) => {
  const { install, remove, rovaraDir } = createPhone('android')
  install()
  onTestFinished(remove)
  rovaraDir.scans = scans.filter((one) => typeof one === 'string')
  for (const failure of scans) if (typeof failure !== 'string') rovaraDir.refuse('scanQrCode', failure)
  const { openSpeechShareQrScanner: scan } = useSpeechShareQrScanner()
  // Two taps at once must have the effect of one.
  await Promise.all([scan(), scan()])
  expect(opened).toEqual(pages)
  expect(toast.warning).toHaveBeenCalledTimes(warnings)
})

describe('the page’s camera', () => {
  function openPage() {
    const permission = later<void>()
    const tracks: { readyState: string }[] = []
    async function getUserMedia() {
      // Waits like the browser's question to the user, so a test can leave the page before the
      // answer.
      await permission.promise
      const track = { readyState: 'live', stop: () => (track.readyState = 'ended') }
      tracks.push(track)
      return { getTracks: () => [track], getVideoTracks: () => [track] }
    }
    Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia }, configurable: true })
    // No camera gets further than this in Safari's engine.
    const element = { play: async () => {}, readyState: 3, HAVE_FUTURE_DATA: 3, HAVE_ENOUGH_DATA: 4 }
    const video = ref(element as unknown as HTMLVideoElement)
    const onText = vi.fn()
    const page = createApp({ setup: () => (useScanCamera({ video, onText }), () => null) })
    page.mount(document.createElement('div'))
    return { page, onText, allow: permission.give, states: () => tracks.map(({ readyState }) => readyState) }
  }

  function setHidden(isHidden: boolean): void {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden)
    document.dispatchEvent(new Event('visibilitychange'))
  }

  it('reads codes, and is off while the page is hidden and after it was left', async () => {
    const { page, onText, allow, states } = openPage()
    allow()
    await vi.waitFor(() => expect(onText).toHaveBeenCalledWith('ROOM'))
    expect(states()).toEqual(['live'])
    // Hiding ends the first track and showing opens a second. The repeated event comes while that
    // one is starting and must not open a third.
    for (const isHidden of [true, false, false]) setHidden(isHidden)
    await expect.poll(states).toEqual(['ended', 'live'])
    page.unmount()
    expect(states()).toEqual(['ended', 'ended'])
  })

  it('goes off at once when it is allowed after the page was left', async () => {
    const { page, allow, states } = openPage()
    // The camera was already asked for on mounting, so its stream arrives when nobody holds it any
    // more and has to be stopped on arrival.
    page.unmount()
    allow()
    await expect.poll(states).toEqual(['ended'])
  })
})
