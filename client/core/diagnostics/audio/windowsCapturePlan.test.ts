// @vitest-environment node
import { expect, test } from 'vitest'
import { buildWindowsCaptureDiagnostics, planWindowsSystemAudioCapture } from './windowsCapturePlan'

// The rows cover the wish with full support, the wish with no support, where desktop capture alone
// remains, and support without the wish, where process loopback stays out but plain loopback is
// still listed. The title uses just the first three values of a row.
test.each([
  [true, true, true, 'auto', 'processLoopbackExcludeSelf,desktopCapture,loopback'],
  [true, false, false, 'auto', 'desktopCapture'],
  [false, true, true, 'desktopCapture', 'desktopCapture,loopback'],
])('exclude self %s, process loopback %s, loopback %s', (prefer, process, loopback, mode, routes) => {
  const plan = planWindowsSystemAudioCapture({
    excludeSelfPreferred: prefer,
    processLoopbackSupported: process,
    loopbackSupported: loopback,
  })
  expect(buildWindowsCaptureDiagnostics(plan, 'desktopCapture')).toMatchObject({
    windows_system_audio_capture_mode_effective: mode,
    windows_system_audio_route_candidates: routes,
    windows_system_audio_route: 'desktopCapture',
    windows_process_loopback_preferred: prefer,
  })
})
