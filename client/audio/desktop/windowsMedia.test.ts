/*
 * Checks how system audio is acquired on Windows through capture requests, with fake streams and a
 * stubbed shell in place of the browser and desktop. The acquisition tests build a route plan,
 * make one or both captures fail, and then look at the returned stream, the diagnostic reports and
 * whether loopback mode was ended. The remaining tests cover the two diagnostic helpers directly:
 * the description of constraints and the sorting of capture errors.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { planWindowsSystemAudioCapture, reportAudioDiagnostic } from '@/core/diagnostics'
import { FakeTrack, fakeStream } from '../testing/fakeStream'
import { describeDesktopConstraints, getCaptureErrorBucket } from './captureDiagnostics'
import { acquireWindowsSystemAudioStream } from './windowsMedia'

// Only the reporting is replaced; the route planning and the descriptions stay real, so the tests
// run on plans as the client makes them.
vi.mock('@/core/diagnostics', async (original) => ({
  ...(await original<object>()),
  reportAudioDiagnostic: vi.fn(),
}))

const getUserMedia = vi.fn<() => Promise<MediaStream>>()
const getDisplayMedia = vi.fn<() => Promise<MediaStream>>()
const enableLoopbackAudio = vi.fn(async () => {})
const disableLoopbackAudio = vi.fn(async () => {})
const part = { chromeMediaSource: 'desktop', chromeMediaSourceId: 'screen:1' } as const
const size = { minWidth: 1280, maxWidth: 1280, minHeight: 720, maxHeight: 720 }
/**
 * Audio and video name the same source, which is what the source match expected further down
 * relies on.
 */
const constraints = { audio: { mandatory: part }, video: { mandatory: { ...part, ...size } } }

/**
 * The helper is preferred and supported in every plan here, so each test also shows that the media
 * code passes over that route. Only the loopback varies.
 */
const planWith = (loopbackSupported: boolean) =>
  planWindowsSystemAudioCapture({
    excludeSelfPreferred: true,
    processLoopbackSupported: true,
    loopbackSupported,
  })
/**
 * Gives the properties of the first report with that name, or undefined if there was none, in
 * which case toMatchObject fails.
 */
const reported = (name: string): unknown =>
  vi.mocked(reportAudioDiagnostic).mock.calls.find(([event]) => event === name)?.[1]

beforeEach(() => {
  // Call counts start from zero for each test, which the "once" expectations need.
  vi.clearAllMocks()
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, getDisplayMedia } })
  // The outside world's streams are made of real tracks; here the audio ones are enough.
  vi.stubGlobal('MediaStream', function (tracks: FakeTrack[]) {
    return fakeStream(tracks)
  })
  window.desktopAPI = { getSystemAudio: async () => constraints, enableLoopbackAudio, disableLoopbackAudio }
})
afterEach(() => {
  delete window.desktopAPI
  vi.unstubAllGlobals()
})

it('gives the sound of the screen without its picture', async () => {
  const video = new FakeTrack('Screen', 'video')
  getUserMedia.mockResolvedValue(fakeStream([new FakeTrack('Sound'), video]))
  const stream = await acquireWindowsSystemAudioStream({ routePlan: planWith(true) })
  expect(stream.getTracks().map(({ label }) => label)).toEqual(['Sound'])
  // Leaving the picture out of the returned stream isn't enough: its track must be ended too, or
  // the screen would go on being captured.
  expect(video.readyState).toBe('ended')
  expect(getUserMedia).toHaveBeenCalledWith(constraints)
})

it.each([
  [
    'the capture is refused',
    () => getUserMedia.mockRejectedValue(new DOMException('no', 'NotAllowedError')),
    'permission_denied',
  ],
  [
    'the shell has no source',
    () => (window.desktopAPI!.getSystemAudio = () => Promise.reject(new Error('No source'))),
    'no_source',
  ],
])('takes the loopback when %s', async (_name, fail, bucket) => {
  // Runs inside the test, after beforeEach has set up the shell; an earlier change to
  // window.desktopAPI would have been overwritten.
  fail()
  getDisplayMedia.mockResolvedValue(fakeStream([new FakeTrack('Loopback')]))
  const stream = await acquireWindowsSystemAudioStream({ routePlan: planWith(true) })
  expect(stream.active).toBe(true)
  // The mode must be ended after a successful capture too, not only after a failed one.
  expect(disableLoopbackAudio).toHaveBeenCalledOnce()
  expect(reported('get_system_stream_desktop_capture_failed')).toMatchObject({
    desktop_capture_error_bucket: bucket,
    fallback_to_loopback: true,
  })
  // The loopback's own report still names the desktop capture as the original method, since that
  // one was tried first.
  expect(reported('get_system_stream_display_media_loopback_succeeded')).toMatchObject({
    original_capture_method: 'desktop_desktop_capturer',
    system_audio_capture_auto_retry: true,
  })
})

it('fails when every route failed, and leaves no loopback mode behind', async () => {
  getUserMedia.mockRejectedValue(new Error('no'))
  const video = new FakeTrack('Screen', 'video')
  // The loopback answers, but with a picture only, which has to count as a failure of that route.
  getDisplayMedia.mockResolvedValue(fakeStream([video]))
  const request = acquireWindowsSystemAudioStream({ routePlan: planWith(true) })
  await expect(request).rejects.toMatchObject({ name: 'WindowsSystemAudioRoutesExhaustedError' })
  // Even in failure the unwanted picture is stopped and the loopback mode ended once.
  expect([video.readyState, disableLoopbackAudio.mock.calls.length]).toEqual(['ended', 1])

  // getUserMedia still rejects from above, and this plan has no loopback, so nothing is left to
  // try.
  await expect(acquireWindowsSystemAudioStream({ routePlan: planWith(false) })).rejects.toThrow('exhausted')
  // The one call comes from the first request; the second must not have asked for a display
  // capture.
  expect(getDisplayMedia).toHaveBeenCalledOnce()
})

it('describes constraints without naming the source', () => {
  expect(describeDesktopConstraints(constraints)).toMatchObject({
    desktop_audio_source_id_type: 'screen',
    desktop_audio_video_source_id_match: true,
    desktop_constraints_video_size: '1280x720',
  })
  // The whole description is searched as text, so the source id can't slip into the reports under
  // another property.
  expect(JSON.stringify(describeDesktopConstraints(constraints))).not.toContain('screen:1')
  // A value that isn't a constraints object is described as absent instead of throwing.
  expect(describeDesktopConstraints(true)).toEqual({ desktop_constraints_exists: false })
})

// The three NotReadableError cases differ only in their message, which therefore decides between
// video, audio and the general bucket. A thrown value that is no error at all ends up as
// 'unknown'.
it.each([
  [new DOMException('x', 'PermissionDeniedError'), 'permission_denied'],
  [new DOMException('Could not start Video source', 'NotReadableError'), 'video_source_unreadable'],
  [new DOMException('Could not start audio source', 'NotReadableError'), 'audio_source_unreadable'],
  [new DOMException('x', 'NotReadableError'), 'source_unreadable'],
  ['odd', 'unknown'],
])('sorts %s', (error, bucket) => {
  expect(getCaptureErrorBucket(error)).toBe(bucket)
})
