/*
 * Opens the computer's own sound by the way the platform offers: the Mac capture, the Windows
 * capture along a route plan, or the browser's display picker. A new stream belongs to the call
 * that opened it until it is kept, which writes the stream and its type to the shared capture
 * state, where later calls find it while it is live. A stream that is not kept has to be stopped
 * by whoever holds it. Failures of opening are recorded and reported in one place, and those a
 * user can act on are turned into localised errors there.
 */
import type { Latest } from '@shared/util/latest'
import {
  describeAudioDiagnosticError,
  planWindowsSystemAudioCapture,
  reportAudioDiagnostic,
  type WindowsSystemAudioCapturePlan,
} from '@/core/diagnostics'
import { useUserConfigStore } from '@/core/deviceSettings'
import { getBrowser, isBrowser, isDesktop, isDesktopMac } from '@/core/platform'
import { detectSystemAudioSourceType } from '../desktop/systemAudioSource'
import { acquireWindowsSystemAudioStream } from '../desktop/windowsMedia'
import type { MessageKey } from '@/locales'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { EvidenceRecorder } from '../evidence/recorder'
import { keyedError, localisedError, nameOf } from '../failures'
import {
  isHelperMissing,
  isLoopbackAudioSupported,
  isWindowsSystemAudioExcludeSelfSupported,
} from '../pcm/desktopCapture'
import type { CaptureState } from '../state'
import { isLiveStream, keepAudioTracks, stopStream } from '../streams'
import type { SystemAudioSourceType } from '../types'
import type { MacSystemAudio } from './macSystemAudio'

/**
 * Without a plan, one is worked out when a Windows capture opens. Without an operation number, the
 * evidence is noted under 0.
 */
export interface SystemStreamRequest {
  plan?: WindowsSystemAudioCapturePlan
  evidenceOperation?: number
}

export interface OpenedStream {
  stream: MediaStream
  type: SystemAudioSourceType
}

/** The computer's own sound as a stream, by whatever way this platform has. */
export interface SystemAudioSource {
  readWindowsCapturePlan(): WindowsSystemAudioCapturePlan
  /** A new stream from the browser's picker; nothing is kept of it here. */
  pickShare(): Promise<OpenedStream>
  /** Takes the running stream where there is one. A browser has no other: only the user can share anew. */
  acquireSystemAudioStream(request?: SystemStreamRequest): Promise<MediaStream>
  /** For those who are not part of a source switch. Null when the sources changed meanwhile. */
  acquireOutsideSwitch(): Promise<MediaStream | null>
  /** Opens and closes system audio once, so that the system asks for its permission. */
  requestSystemAudioPermission(): Promise<void>
}

export interface SystemAudioNeeds {
  macSystem: MacSystemAudio
  evidence: Pick<EvidenceRecorder, 'note' | 'rememberError' | 'copyError'>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
  /** Everything that changes the sources makes earlier work stale. */
  sourceChanges: Pick<Latest, 'hold'>
}

export function createSystemAudioSource(
  state: CaptureState,
  { macSystem, evidence, buildAudioDiagnosticSnapshot, sourceChanges }: SystemAudioNeeds,
): SystemAudioSource {
  // Reads the setting and both support flags anew on each call, so a changed setting counts from
  // the next opening on.
  const readWindowsCapturePlan = (): WindowsSystemAudioCapturePlan =>
    planWindowsSystemAudioCapture({
      excludeSelfPreferred: useUserConfigStore().getWindowsSystemAudioExcludeSelfEnabled(),
      processLoopbackSupported: isWindowsSystemAudioExcludeSelfSupported(),
      loopbackSupported: isLoopbackAudioSupported(),
    })

  /** A new stream, which nobody knows of yet. */
  async function open({ plan, evidenceOperation = 0 }: SystemStreamRequest): Promise<OpenedStream> {
    // The Mac has to be asked about first, because the desktop branch below goes straight to the
    // Windows capture.
    if (await isDesktopMac()) {
      const stream = await macSystem.startMacExcludingSelfSystemCapture()
      return { stream, type: 'desktop-desktop-excluding-self' }
    }
    const stream = isDesktop()
      ? await acquireWindowsSystemAudioStream({
          routePlan: plan ?? readWindowsCapturePlan(),
          audioDiagnosticState: buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        })
      : await openDisplayAudio(evidenceOperation)
    return { stream, type: detectSystemAudioSourceType(stream, isDesktop()) }
  }

  async function openDisplayAudio(operation: number): Promise<MediaStream> {
    evidence.note('capture_request', { operation, word: 'capture_system' })
    // The Partial type makes the compiler accept the check on the next line. The DOM types declare
    // getDisplayMedia as present, though some browsers lack it.
    const devices: Partial<MediaDevices> = navigator.mediaDevices
    if (!devices.getDisplayMedia) throw new DOMException('No display capture here', 'NotSupportedError')
    // Video is asked for although just the sound is wanted, since browsers refuse a display
    // capture with video set to false. The user can still share without sound, which is why the
    // result is checked.
    const display = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })
    const audio = keepAudioTracks(display)
    if (audio) return audio
    const error = keyedError(explainSilentShare(), 'display capture without audio')
    evidence.rememberError(error, 'system_no_tracks')
    throw error
  }

  // The callers open through here and not through open(), so that a failure is noted, logged and
  // reported before it is thrown, whoever asked.
  async function openOrExplain(request: SystemStreamRequest): Promise<OpenedStream> {
    try {
      return await open(request)
    } catch (error) {
      evidence.rememberError(error, 'capture_system')
      const operation = request.evidenceOperation ?? 0
      evidence.note('capture_failed', { operation, word: 'capture', error })
      console.error('[AudioStream] system audio did not open:', error)
      reportAudioDiagnostic('get_system_stream_failed', {
        phase: 'get_system_stream',
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeAudioDiagnosticError(error),
      })
      const mapped = mapSystemAudioError(error, await isDesktopMac())
      // An error without a text of its own comes back from the mapping as the same object and is
      // thrown unchanged. A mapped one is a new object, so copyError is given both, to link it to
      // what was recorded for the first.
      throw mapped === error ? error : evidence.copyError(error, mapped)
    }
  }

  // Besides looking, this fills in a type that is still unknown, so that callers find the type in
  // the state once they have the stream.
  function findRunning(): MediaStream | null {
    const running = state.lastValidSystemStream
    if (!isLiveStream(running)) return null
    if (state.currentSystemAudioSourceType === 'unknown') {
      console.warn('[AudioStream] running system audio of unknown origin')
      state.currentSystemAudioSourceType = detectSystemAudioSourceType(running, isDesktop())
    }
    return running
  }

  // Stream and type are written together, without an await between them, so that no reader sees
  // the type of an earlier stream.
  function keep({ stream, type }: OpenedStream): MediaStream {
    state.lastValidSystemStream = stream
    state.currentSystemAudioSourceType = type
    return stream
  }

  // The Mac capture is shared, so it is stopped just when the state holds no live stream.
  // Otherwise, giving up a surplus stream could silence the one in use.
  function discard({ stream }: OpenedStream): void {
    stopStream(stream)
    if (!isLiveStream(state.lastValidSystemStream)) macSystem.stopMacExcludingSelfSystemCapture()
  }

  return {
    readWindowsCapturePlan,
    // The stream goes to the caller with its type and is not written to the state, so the caller
    // must keep or stop it.
    pickShare: () => openOrExplain({}),

    async acquireSystemAudioStream(request = {}) {
      const running = findRunning()
      // Without this check a browser would open its picker in the middle of a switch. New shares
      // come from pickShare instead.
      if (!running && isBrowser()) throw keyedError('uiText.audioTrackEnded', 'the share has ended')
      return running ?? keep(await openOrExplain(request))
    },

    async acquireOutsideSwitch() {
      const running = findRunning()
      if (running) return running
      // Taken before the await, so that a change of sources while the stream opens is noticed
      // afterwards.
      const isCurrent = sourceChanges.hold()
      const opened = await openOrExplain({})
      // Both conditions matter: the sound may have been switched off, or the sources changed while
      // it stayed on. In either case the new stream is given up, and a stream kept by others is
      // left in the state.
      if (state.systemEnabled && isCurrent()) return keep(opened)
      console.info('[AudioStream] system audio came too late')
      discard(opened)
      return null
    },

    async requestSystemAudioPermission() {
      // Sound that already runs shows that permission was given, so no second capture is opened.
      if (isLiveStream(state.lastValidSystemStream) || state.nativeWindowsSystemAudioActive) return
      const opened = await openOrExplain({})
      // Read before the stream is given up. A capture that opens without an audio track counts as
      // a failure.
      const hasAudio = opened.stream.getAudioTracks().length > 0
      discard(opened)
      if (!hasAudio) throw new Error('System audio unavailable')
    },
  }
}

function explainSilentShare(): MessageKey {
  if (!isBrowser()) return 'uiText.audioNoActiveStream'
  // Firefox shares no sound with anything, so that another choice in its picker would not help.
  return getBrowser() === 'firefox'
    ? 'audioSource.systemAudioBrowserNotSupported'
    : 'uiText.audioBrowserTabOnly'
}

/** The user's text for the failures that a user can do something about. */
function mapSystemAudioError(error: unknown, onMac: boolean): Error {
  // Comes before the names, so that a missing helper gets its own text whatever name its error
  // bears.
  if (isHelperMissing(error)) return localisedError('audioSource.systemAudioHelperMissing', error)
  switch (nameOf(error)) {
    case 'NotAllowedError':
      return localisedError(
        onMac ? 'audioSource.systemAudioMacPermissionDenied' : 'audioSource.systemAudioPermissionDenied',
        error,
        'NotAllowedError',
      )
    case 'WindowsSystemAudioRoutesExhaustedError':
      return localisedError('audioSource.systemAudioFailed', error)
    case 'NotFoundError':
      return localisedError('audioSource.systemAudioSourceNotFound', error)
    case 'NotSupportedError':
      return localisedError('audioSource.systemAudioBrowserNotSupported', error)
    default:
      // The cast changes nothing at run time. The same value must go back, because openOrExplain
      // compares by identity to see whether anything was mapped.
      return error as Error
  }
}
