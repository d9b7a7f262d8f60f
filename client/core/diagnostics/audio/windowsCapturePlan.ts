/** In which order the routes to the system's sound are tried on Windows. */
import type { DiagnosticFields } from '../types'

export type WindowsSystemAudioRoute = 'processLoopbackExcludeSelf' | 'desktopCapture' | 'loopback'
export type WindowsSystemAudioMode = 'auto' | 'desktopCapture'

/**
 * `routes` is ordered, first choice first. Both modes are set from the same wish, so they are
 * equal in a plan made below.
 */
export interface WindowsSystemAudioCapturePlan {
  requestedMode: WindowsSystemAudioMode
  effectiveMode: WindowsSystemAudioMode
  routes: WindowsSystemAudioRoute[]
  processLoopbackSupported: boolean
  processLoopbackPreferred: boolean
  loopbackSupported: boolean
  preferenceHonored: true
}

export function planWindowsSystemAudioCapture(wish: {
  excludeSelfPreferred: boolean
  processLoopbackSupported: boolean
  loopbackSupported: boolean
}): WindowsSystemAudioCapturePlan {
  const { excludeSelfPreferred, processLoopbackSupported, loopbackSupported } = wish
  // Follows the wish and not the support, so 'auto' may come with desktop capture as the single
  // route.
  const mode = excludeSelfPreferred ? 'auto' : 'desktopCapture'
  // Desktop capture is in the list from the start, so a plan is never empty. Process loopback goes
  // before it and needs both wish and support; plain loopback goes after it and needs support
  // alone.
  const routes: WindowsSystemAudioRoute[] = ['desktopCapture']
  if (excludeSelfPreferred && processLoopbackSupported) routes.unshift('processLoopbackExcludeSelf')
  if (loopbackSupported) routes.push('loopback')
  return {
    requestedMode: mode,
    effectiveMode: mode,
    routes,
    processLoopbackSupported,
    processLoopbackPreferred: excludeSelfPreferred,
    loopbackSupported,
    preferenceHonored: true,
  }
}

/**
 * Flattens a plan into report fields, with the routes as one text in the order of trying. Without
 * a `route` its key is left out entirely rather than set to null.
 */
export function buildWindowsCaptureDiagnostics(
  plan: WindowsSystemAudioCapturePlan,
  route?: WindowsSystemAudioRoute,
): DiagnosticFields {
  return {
    windows_system_audio_capture_mode_requested: plan.requestedMode,
    windows_system_audio_capture_mode_effective: plan.effectiveMode,
    windows_system_audio_capture_preference_honored: plan.preferenceHonored,
    windows_process_loopback_supported: plan.processLoopbackSupported,
    windows_process_loopback_preferred: plan.processLoopbackPreferred,
    windows_loopback_supported: plan.loopbackSupported,
    windows_system_audio_route_candidates: plan.routes.join(','),
    ...(route ? { windows_system_audio_route: route } : {}),
  }
}
