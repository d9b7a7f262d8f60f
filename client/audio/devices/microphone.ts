/*
 * Opens a microphone and turns a failure into an error the user can read. A request becomes an
 * ordered list of candidates, each tried with retries for passing errors, until one yields a
 * stream. While the device lists are then refreshed, the opener still owns the stream and stops it
 * on cancellation; after that it belongs to the caller. Attempts and failures are reported along
 * the way, and the final error keeps the platform's name under a translated text.
 */
import { fieldsOf } from '@shared/util/record'
import { sleep } from '@shared/util/time'
import { describeAudioDiagnosticError, hashDiagnosticValue, reportAudioDiagnostic } from '@/core/diagnostics'
import { isAndroidApp, isBrowser, isDesktop, isDesktopBrowser } from '@/core/platform'
import type { MessageKey } from '@/locales'
import type { EvidenceRecorder } from '../evidence/recorder'
import {
  abortReason,
  isMissingDevice,
  isPermissionRefusal,
  isTransientCaptureError,
  localisedError,
  nameOf,
} from '../failures'
import { describeCaptureError } from '../pcm/captureError'
import { getDesktopHarnessAudioStream, isDesktopHarnessAudioConfigured } from '../pcm/harnessAudio'
import { usePermissionStore } from '../permission/store'
import { phoneAudioPort } from '../phone/port'
import type { CaptureState } from '../state'
import { stopStream } from '../streams'
import type { DeviceLists } from './deviceLists'
import type { BuildAudioDiagnosticSnapshot } from './diagnosticSnapshot'
import { pickDefaultAudioDeviceId } from './labels'

/**
 * The length sets the number of attempts: two delays mean three tries for each candidate, the last
 * with no delay to follow.
 */
const RETRY_DELAYS_MS = [500, 1000]
/**
 * The position of a mode goes into the evidence number, so reordering this list changes what
 * recorded numbers mean.
 */
const CANDIDATE_MODES = ['selected', 'default', 'default_fallback'] as const

interface MicrophoneOpenCandidate {
  deviceId?: string
  mode: (typeof CANDIDATE_MODES)[number]
}

/**
 * An absent, null or empty deviceId means no particular microphone. Falling back to the default is
 * allowed unless the caller turns it off.
 */
export interface MicrophoneRequest {
  deviceId?: string | null
  allowDefaultFallback?: boolean
  evidenceOperation?: number
  signal?: AbortSignal
}

export interface MicrophoneOpener {
  /** An open microphone. Fails with a text for the user, or with the signal's reason. */
  acquireMicrophoneStream(request: MicrophoneRequest): Promise<MediaStream>
}

export interface MicrophoneNeeds {
  lists: Pick<DeviceLists, 'getMicrophoneSources' | 'getSpeakerSources'>
  evidence: Pick<EvidenceRecorder, 'note' | 'rememberError' | 'copyError'>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

/**
 * With `exact` the browser rejects when the device is missing instead of quietly picking another,
 * which is why the fallback is planned separately. Without an id the key is left out.
 */
export const microphoneCaptureConstraints = (deviceId?: string | null): MediaStreamConstraints => ({
  audio: {
    channelCount: 1,
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
    ...(deviceId ? { deviceId: { exact: deviceId } } : {}),
  },
  video: false,
})

/** What to try, in order. Only plain browsers need the default device by its id. */
export function planMicrophoneCandidates(
  requestedId: string | null | undefined,
  platformDefaultId: string | undefined,
  allowDefaultFallback: boolean,
): MicrophoneOpenCandidate[] {
  // With no request and a platform default 'd', the plan is 'd' and then any device, both in mode
  // 'default', so neither counts as a fallback.
  if (!requestedId) {
    const anyDevice: MicrophoneOpenCandidate = { mode: 'default' }
    return platformDefaultId ? [{ deviceId: platformDefaultId, mode: 'default' }, anyDevice] : [anyDevice]
  }
  const selected: MicrophoneOpenCandidate = { deviceId: requestedId, mode: 'selected' }
  if (!allowDefaultFallback) return [selected]
  const anyDevice: MicrophoneOpenCandidate = { mode: 'default_fallback' }
  return platformDefaultId
    ? [selected, { deviceId: platformDefaultId, mode: 'default_fallback' }, anyDevice]
    : [selected, anyDevice]
}

export function createMicrophoneOpener(
  state: CaptureState,
  { lists, evidence, buildAudioDiagnosticSnapshot }: MicrophoneNeeds,
): MicrophoneOpener {
  async function requestMicrophoneWithFallback({
    deviceId,
    allowDefaultFallback = true,
    evidenceOperation: operation = 0,
    signal,
  }: MicrophoneRequest): Promise<{ stream: MediaStream; usedDefaultFallback: boolean }> {
    // Read from the lists as they stand before opening. An empty list gives undefined, which
    // leaves just the candidate without an id.
    const platformDefaultId = isBrowser() ? pickDefaultAudioDeviceId(state.microphoneSources) : undefined
    let lastError: unknown

    for (const candidate of planMicrophoneCandidates(deviceId, platformDefaultId, allowDefaultFallback)) {
      for (let attempt = 0; attempt <= RETRY_DELAYS_MS.length; attempt++) {
        // Checked before each attempt. An abort during the wait between attempts does not cut that
        // wait short but is noticed here.
        if (signal?.aborted) throw abortReason(signal)
        // Packs mode and attempt into one number. The three modes take 0 to 2, so steps of 4 never
        // collide: default_fallback on the third attempt gives 2 + 4 * 2 = 10.
        const extra = CANDIDATE_MODES.indexOf(candidate.mode) + 4 * attempt
        evidence.note('capture_request', { operation, word: 'capture_microphone', extra })
        try {
          const stream = await phoneAudioPort.openMicrophoneWithInputRoute(
            microphoneCaptureConstraints(candidate.deviceId),
          )
          const usedDefaultFallback = candidate.mode === 'default_fallback'
          if (usedDefaultFallback) reportDefaultFallback(deviceId, candidate)
          return { stream, usedDefaultFallback }
        } catch (error) {
          // A cancelled request is no device failure, so it leaves before anything is recorded or
          // retried.
          if (signal?.aborted) throw error
          lastError = error
          evidence.rememberError(error, 'capture_microphone')
          evidence.note('capture_failed', { operation, word: 'capture_microphone', error, extra })
          // Undefined either because the error will not pass by waiting or because the delays are
          // used up, as RETRY_DELAYS_MS[2] does not exist.
          const delay = isTransientCaptureError(error) ? RETRY_DELAYS_MS[attempt] : undefined
          reportFailedAttempt(candidate, attempt, delay, error)
          // Leaves only the attempt loop; the next candidate is tried at once.
          if (delay === undefined) break
          await sleep(delay)
        }
      }
    }
    // The plan holds at least one candidate, so an error is set here. It is that of the last
    // candidate tried, not necessarily of the requested device.
    throw lastError
  }

  function reportDefaultFallback(
    requestedId: string | null | undefined,
    candidate: MicrophoneOpenCandidate,
  ): void {
    reportAudioDiagnostic('get_microphone_stream_default_fallback_succeeded', {
      phase: 'get_microphone_stream',
      original_requested_microphone_id_hash: hashDiagnosticValue(requestedId),
      ...buildAudioDiagnosticSnapshot(candidate.deviceId),
    })
  }

  // `attempt` counts from 0 and is reported from 1. A delay means that the same candidate will be
  // tried again.
  function reportFailedAttempt(
    candidate: MicrophoneOpenCandidate,
    attempt: number,
    delay: number | undefined,
    error: unknown,
  ): void {
    reportAudioDiagnostic('get_microphone_stream_attempt_failed', {
      phase: 'get_microphone_stream',
      candidate_mode: candidate.mode,
      attempt_number: attempt + 1,
      can_retry: delay !== undefined,
      retry_delay_ms: delay ?? null,
      ...buildAudioDiagnosticSnapshot(candidate.deviceId),
      ...describeAudioDiagnosticError(error),
    })
  }

  async function open(request: MicrophoneRequest): Promise<MediaStream> {
    const { signal } = request
    const { stream, usedDefaultFallback } = await requestMicrophoneWithFallback(request)
    const giveUp = (): void => stopStream(stream)
    // A listener added to a signal that has already aborted does not fire, so this case is handled
    // by hand before the one below is attached.
    if (signal?.aborted) giveUp()
    signal?.throwIfAborted()
    signal?.addEventListener('abort', giveUp, { once: true })
    try {
      // Another one may be wanted by now.
      const isWanted = state.currentMicrophoneId === request.deviceId
      // Done before the lists are refreshed, so a failing refresh can not leave a choice in place
      // that did not open.
      if (usedDefaultFallback && isWanted) state.currentMicrophoneId = null
      // Browsers name the devices only once a microphone was allowed.
      await lists.getMicrophoneSources()
      await lists.getSpeakerSources()
    } catch (error) {
      // Stale lists are no reason to lose a working microphone, so the error ends here.
      console.warn('[AudioStream] device lists were not refreshed:', error)
    } finally {
      // From here on the caller owns the stream, and a later abort must not stop it behind the
      // caller's back.
      signal?.removeEventListener('abort', giveUp)
    }
    // An abort during the refresh has stopped the stream through the listener, so it must not be
    // returned as open.
    signal?.throwIfAborted()
    return stream
  }

  async function acquireMicrophoneStream(request: MicrophoneRequest): Promise<MediaStream> {
    // The harness stream skips the permission notice, the candidates and the refresh of the lists.
    if (await isDesktopHarnessAudioConfigured()) return await getDesktopHarnessAudioStream()
    // Null except in the Android app, so the optional calls below do nothing elsewhere. The banner
    // is hidden in the finally block, whether the opening succeeds, fails or is cancelled.
    const notice = isAndroidApp() ? usePermissionStore() : null
    if (await notice?.needsNotice()) notice?.showMicrophoneNotice()
    try {
      return await open(request)
    } catch (error) {
      // Comes first so that a cancellation is neither reported as a failure nor given a text for
      // the user.
      if (request.signal?.aborted) throw abortReason(request.signal)
      console.error('[AudioStream] microphone did not open:', error)
      reportAudioDiagnostic('get_microphone_stream_failed', {
        phase: 'get_microphone_stream',
        audio_config: microphoneCaptureConstraints(request.deviceId),
        browser_microphone_permission_state: await readMicrophonePermission(),
        ...buildAudioDiagnosticSnapshot(request.deviceId),
        ...describeAudioDiagnosticError(error),
      })
      // The count tells a machine with no listed microphone from one where only the wanted device
      // is missing.
      throw evidence.copyError(error, mapMicrophoneError(error, state.microphoneSources.length === 0))
    } finally {
      notice?.hideBanner()
    }
  }

  return { acquireMicrophoneStream }
}

async function readMicrophonePermission(): Promise<string> {
  // Some browsers lack the Permissions API. This and the catch below yield a word for the report
  // instead of throwing, which would replace the microphone's own error.
  if (!navigator.permissions?.query) return 'unsupported'
  try {
    return (await navigator.permissions.query({ name: 'microphone' as PermissionName })).state
  } catch (error) {
    return `error:${describeCaptureError(error) ?? 'unknown'}`
  }
}

/** Where the microphone can be allowed again. A browser says when it is the system that keeps it from it. */
export function refusedMicrophoneKey(error?: unknown): MessageKey {
  // A message such as "Permission denied by system" matches. A missing one becomes the text
  // "undefined" and does not.
  const isBySystem = / by system/i.test(String(fieldsOf(error).message))
  // The desktop app and a browser blocked by the system point to the system settings, other
  // desktop browsers to their address bar, and the remaining platforms get the general text.
  if (isDesktop() || (isDesktopBrowser() && isBySystem)) return 'permission.microphoneDeniedMessage'
  return isDesktopBrowser() ? 'permission.microphoneDeniedInBrowser' : 'permission.microphonePermissionDenied'
}

/** The user's text, under the name of the platform's error. */
export function mapMicrophoneError(error: unknown, hasNone = false): Error {
  // The name is kept so that code telling errors apart by name still works after the message was
  // replaced.
  const name = nameOf(error) ?? 'MicrophoneStreamError'
  // A missing device alone is not enough: if other microphones are listed, saying that there is
  // none would be untrue, so the general failure text is used.
  if (hasNone && isMissingDevice(error)) return localisedError('uiText.audioNoMicrophone', error, name)
  const key = isPermissionRefusal(error) ? refusedMicrophoneKey(error) : 'permission.microphoneStreamFailed'
  return localisedError(key, error, name)
}
