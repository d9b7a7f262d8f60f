/** Capture by the phone shell, which also cancels the echo of what it plays itself. */
import { createLatest } from '@shared/util/latest'
import {
  type MobileAudioCallOutput,
  type MobileAudioCaptureListener,
  type MobileAudioSession,
  phoneAudioPort,
} from '@/audio'
import { t } from '@/locales'
import { logFailure } from '../../api/failures'
import { DEFAULT_DEVICE, shownInputLevel } from '../state'
import type { Capture, CaptureNeeds } from './capture'
import { isNamedDevice } from './openStream'

/** The phone's audio session, where it can capture for a call. */
export async function findNativeCallSession(): Promise<MobileAudioSession | null> {
  const session = phoneAudioPort.getMobileAudioSession()
  try {
    // No session, no support and a failed question all come out as null, and the caller then
    // captures in the page.
    return (await session?.supportsCallCapture()) ? session : null
  } catch (error) {
    logFailure('The shell did not say whether it captures', error)
    return null
  }
}

export const listNativeMicrophones = (session: MobileAudioSession) =>
  session.sources(t('audioSource.phoneMicrophone'))

async function resolveDevice(session: MobileAudioSession, wanted: string | null): Promise<string> {
  // The default needs no look at the list. A named device that is no longer listed gives way to
  // the default instead of failing the call.
  if (!isNamedDevice(wanted)) return DEFAULT_DEVICE
  const isThere = (await listNativeMicrophones(session)).some(({ deviceId }) => deviceId === wanted)
  return isThere ? wanted : DEFAULT_DEVICE
}

/** Null when it is no longer wanted by the time that it is there. */
export async function openNativeCapture(
  session: MobileAudioSession,
  wanted: string | null,
  { state, sendFrame, isCurrent }: CaptureNeeds,
  onOutput: (output: MobileAudioCallOutput | null) => void,
): Promise<Capture | null> {
  const switches = createLatest()
  const listener: MobileAudioCaptureListener = ({ level }, samples) => {
    // Frames can arrive before `prepareMicrophone` has set `micActive`, or after a release;
    // neither may reach the call or move the level.
    if (!isCurrent() || !state.micActive) return
    state.inputLevel = shownInputLevel(state, level)
    // Muted, zeros of the same length go out, so the stream of frames keeps its pace. As the flag
    // is read for every frame, `applyMute` has nothing to do.
    sendFrame(state.micMuted ? new Int16Array(samples.length) : samples)
  }

  async function switchTo(deviceId: string | null): Promise<void> {
    const isLatest = switches.begin()
    await session.useMicrophone(deviceId, undefined, listener)
    // Of two overlapping switches only the later one names the device, whichever finishes first.
    if (isLatest() && isCurrent()) state.inputDeviceId = deviceId || DEFAULT_DEVICE
  }

  // Doesn't wait for the shell, and a failure is only logged, so a release can't be held up.
  function close(): void {
    session
      .stopMicrophone(undefined, listener)
      .catch((error: unknown) => console.warn('[CallLink] Native microphone release failed', error))
  }

  const deviceId = await resolveDevice(session, wanted)
  if (!isCurrent()) return null
  try {
    await switchTo(deviceId)
  } catch (error) {
    // The shell may have begun to capture before it failed, and the caller gets no `Capture` to
    // close.
    close()
    throw error
  }
  if (!isCurrent()) {
    close()
    return null
  }
  // Only a capture that stands and is still wanted hands its output to the playback.
  onOutput(session.createCallOutput(listener))
  return { isOfPage: false, switchTo, close, applyMute: () => {} }
}
