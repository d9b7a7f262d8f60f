/** The sound of Windows by way of a capture request, when no helper delivers it. */
import type { SystemAudioConstraints } from '@shared/desktop/system'
import {
  buildWindowsCaptureDiagnostics,
  describeAudioDiagnosticError,
  describeMediaStream,
  reportAudioDiagnostic,
  type WindowsSystemAudioCapturePlan,
} from '@/core/diagnostics'
import { desktopApi } from '@/core/platform'
import { WindowsSystemAudioRoutesExhaustedError } from '../pcm/desktopCapture'
import { keepAudioTracks } from '../streams'
import type { DiagnosticProperties } from '../types'
import { describeDesktopConstraints, getCaptureErrorBucket } from './captureDiagnostics'

const PHASE = 'get_system_stream'
const DESKTOP_METHOD = 'desktop_desktop_capturer'
const LOOPBACK_METHOD = 'desktop_display_media_loopback'
const LOOPBACK_STAGE = 'desktop_display_media_get_display_media'
const DESKTOP_STAGE = 'desktop_desktop_get_user_media'

export interface WindowsSystemAudioRequest {
  routePlan: WindowsSystemAudioCapturePlan
  /** Goes into the reports of failures. */
  audioDiagnosticState?: DiagnosticProperties
}

/** An audio-only stream from the first media route of the plan that gives one. */
export async function acquireWindowsSystemAudioStream({
  routePlan,
  audioDiagnosticState = {},
}: WindowsSystemAudioRequest): Promise<MediaStream> {
  // The properties are spread after the phase, so a report could replace it with one of its own.
  const report = (name: string, properties: DiagnosticProperties): void =>
    reportAudioDiagnostic(name, { phase: PHASE, ...properties })
  report('windows_system_audio_route_plan_resolved', buildWindowsCaptureDiagnostics(routePlan))

  // The helper delivers PCM chunks and no MediaStream, so its route can't be served here. The
  // others keep the order of the plan, which is the order of the attempts.
  const routes = routePlan.routes.filter((route) => route !== 'processLoopbackExcludeSelf')
  // Both records are written by the loop below and read by the reports, so a later route can tell
  // what happened to the earlier one. A bucket stays null unless its route was tried and failed.
  const attempted = { desktopCapture: false, loopback: false }
  const buckets = { desktopCapture: null as string | null, loopback: null as string | null }
  // Stays empty until the shell has named a source, so a failure before that is reported without
  // constraint fields.
  let constraintFields: DiagnosticProperties = {}

  async function tryDesktopCapture(): Promise<MediaStream> {
    // Outside the shell, or in one without this call, the result is undefined and the route fails
    // on the next line like any other.
    const constraints = await desktopApi()?.getSystemAudio?.()
    if (!constraints) throw new Error('No screen source for system audio')
    // Stored before the capture is requested, so that the report of a refused capture can still
    // describe what was asked for.
    constraintFields = describeDesktopConstraints(constraints)
    const stream = await navigator.mediaDevices.getUserMedia(asMediaConstraints(constraints))
    report('get_system_stream_desktop_capture_succeeded', {
      capture_method: DESKTOP_METHOD,
      system_audio_success_stage: DESKTOP_STAGE,
      desktop_capture_audio_track_count: stream.getAudioTracks().length,
      desktop_capture_video_track_count: stream.getVideoTracks().length,
      desktop_capture_stream_active: stream.active,
      ...buildWindowsCaptureDiagnostics(routePlan, 'desktopCapture'),
      ...constraintFields,
    })
    return stream
  }

  async function tryLoopback(): Promise<MediaStream> {
    const stream = await getLoopbackDisplayMediaAudioStream()
    report('get_system_stream_display_media_loopback_succeeded', {
      ...describeLoopbackAttempt(),
      system_audio_success_stage: LOOPBACK_STAGE,
      ...describeMediaStream(stream, 'loopback_stream'),
    })
    return stream
  }

  // A function, because the values are needed as they are at the time of the report. After a
  // desktop capture refused for lack of permission it gives auto_retry true and the bucket
  // 'permission_denied'; if the loopback was the first choice it gives false and null.
  const describeLoopbackAttempt = (): DiagnosticProperties => ({
    capture_method: LOOPBACK_METHOD,
    original_capture_method: attempted.desktopCapture
      ? DESKTOP_METHOD
      : 'windows_system_audio_route_preference',
    system_audio_capture_auto_retry: attempted.desktopCapture,
    desktop_capture_error_bucket: buckets.desktopCapture,
    ...buildWindowsCaptureDiagnostics(routePlan, 'loopback'),
  })

  function reportFailure(route: 'desktopCapture' | 'loopback', error: unknown): void {
    // Later spreads win: the caller's state may override the default of no microphone fallback,
    // and the description of the error overrides both.
    const common = {
      fallback_to_default_microphone: false,
      ...audioDiagnosticState,
      ...describeAudioDiagnosticError(error),
    }
    if (route === 'loopback') {
      report('get_system_stream_display_media_loopback_failed', {
        ...describeLoopbackAttempt(),
        system_audio_failure_stage: LOOPBACK_STAGE,
        system_audio_capture_error_bucket: buckets.loopback,
        ...common,
      })
      return
    }
    // The loopback counts as a fallback only if it comes later in the list: desktopCapture at 0
    // and loopback at 1 gives true. The reverse order gives false, and so does a missing loopback,
    // whose index is -1.
    report('get_system_stream_desktop_capture_failed', {
      capture_method: DESKTOP_METHOD,
      system_audio_failure_stage: DESKTOP_STAGE,
      desktop_capture_error_bucket: buckets.desktopCapture,
      fallback_to_loopback: routes.indexOf('loopback') > routes.indexOf('desktopCapture'),
      ...buildWindowsCaptureDiagnostics(routePlan, 'desktopCapture'),
      ...constraintFields,
      ...common,
    })
  }

  for (const route of routes) {
    // Marked before the attempt, so the reports written during it already count this route as
    // tried.
    attempted[route] = true
    let stream: MediaStream
    try {
      stream = await (route === 'desktopCapture' ? tryDesktopCapture() : tryLoopback())
    } catch (error) {
      // Must come before reportFailure, which reads the bucket from here.
      buckets[route] = getCaptureErrorBucket(error)
      console.warn('[WindowsSystemAudioMedia]', route, 'failed:', error)
      reportFailure(route, error)
      // A failed route never ends the search by itself; its error lives on only in the log and the
      // reports.
      continue
    }
    const audio = keepAudioTracks(stream)
    if (!audio) throw new Error('Failed to get system audio')
    return audio
  }

  // Reached when every route has thrown, and also when the plan held nothing but the helper, so
  // that the loop had nothing to do. Both attempted flags are false in that case.
  report('get_system_stream_windows_routes_exhausted_failed', {
    capture_method: 'windows_system_audio_routes',
    original_capture_method: routes[0] === 'loopback' ? LOOPBACK_METHOD : DESKTOP_METHOD,
    system_audio_failure_stage: 'windows_system_audio_route_exhausted',
    desktop_capture_attempted: attempted.desktopCapture,
    desktop_capture_error_bucket: buckets.desktopCapture,
    loopback_capture_attempted: attempted.loopback,
    loopback_capture_error_bucket: buckets.loopback,
    fallback_to_default_microphone: false,
    ...buildWindowsCaptureDiagnostics(routePlan),
    ...constraintFields,
    ...audioDiagnosticState,
  })
  // An error type of its own, so that callers can tell "no route left" from the failure of a
  // single capture.
  throw new WindowsSystemAudioRoutesExhaustedError()
}

/** Chromium takes its desktop constraints in a form of their own. */
const asMediaConstraints = (constraints: SystemAudioConstraints): MediaStreamConstraints =>
  constraints as unknown as MediaStreamConstraints

/** The shell answers one display capture with the system's sound instead of a picker. */
export async function getLoopbackDisplayMediaAudioStream(): Promise<MediaStream> {
  const api = desktopApi()
  let stream: MediaStream
  try {
    // Inside the try, so that the mode is also ended when switching it on fails midway. It must be
    // on before the capture is requested, since it is the shell's answer to that request that it
    // changes.
    await api?.enableLoopbackAudio?.()
    // The picture isn't wanted, but a display capture for sound alone isn't dependable, so both
    // are requested and the picture is dropped below.
    stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })
  } finally {
    // Left on, it would answer the next screen share of the user as well.
    await api?.disableLoopbackAudio?.().catch((error: unknown) => {
      // Only logged: an error leaving the finally block would replace the stream already won, or
      // hide the real reason of a failed capture.
      console.warn('[WindowsSystemAudioMedia] loopback mode was not ended:', error)
    })
  }
  const audio = keepAudioTracks(stream)
  // In acquireWindowsSystemAudioStream this throw falls inside the try of the loop, so a loopback
  // without sound is reported as a failed route.
  if (!audio) throw new Error('No audio track in loopback audio stream')
  return audio
}
