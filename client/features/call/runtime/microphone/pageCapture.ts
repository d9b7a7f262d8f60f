/** The page's own capture: one context for the whole call, and a stream that can be exchanged under it. */
import { createLatest } from '@shared/util/latest'
import { createCaptureContext, createLegacyPcmCaptureNode } from '@/audio'
import { logFailure } from '../../api/failures'
import { closeContext, meterStream, wakeContext } from '../audioContext'
import { shownInputLevel } from '../state'
import type { Capture, CaptureNeeds } from './capture'
import { type OpenedStream, openExactStream, openStream, stopTracks } from './openStream'

/** An iPhone stops a context for a phone call, and may leave it to the page to start it again. */
const WAKE_INTERVAL_MS = 1000

const hasEnded = (stream: MediaStream): boolean =>
  stream.getTracks().some((track) => track.readyState === 'ended')

function muteTracks(stream: MediaStream, isMuted: boolean): void {
  for (const track of stream.getTracks()) track.enabled = !isMuted
}

/** Sends and meters one stream. Muted, it goes on sending silence. */
function tapStream(context: AudioContext, stream: MediaStream, needs: CaptureNeeds, onEnded: () => void) {
  const { state, sendFrame } = needs
  muteTracks(stream, state.micMuted)
  const node = createLegacyPcmCaptureNode({
    context,
    stream,
    onPcm: (samples) => state.inputUnavailable || sendFrame(samples),
  })
  const stopMeter = meterStream(
    context,
    stream,
    (level) => (state.inputLevel = shownInputLevel(state, level)),
  )
  for (const track of stream.getTracks()) track.addEventListener('ended', onEnded)
  return {
    stream,
    close(): void {
      for (const track of stream.getTracks()) track.removeEventListener('ended', onEnded)
      stopMeter()
      node.dispose()
      stopTracks(stream)
    },
  }
}

function capturePage(context: AudioContext, first: OpenedStream, needs: CaptureNeeds): Capture {
  const { state, onDeviceError } = needs
  const switches = createLatest()
  let isSwitching = false
  let tap = tapStream(context, first.stream, needs, recover)
  const waking = setInterval(() => context.state === 'running' || wakeContext(context), WAKE_INTERVAL_MS)
  state.inputDeviceId = first.deviceId

  function install({ stream, deviceId }: OpenedStream): void {
    try {
      if (hasEnded(stream)) throw new Error('Microphone track ended during switch')
      const next = tapStream(context, stream, needs, recover)
      tap.close()
      tap = next
    } catch (error) {
      stopTracks(stream)
      throw error
    }
    state.inputDeviceId = deviceId
    state.inputUnavailable = false
  }

  function markLost(): void {
    state.inputLevel = 0
    state.inputUnavailable = true
  }

  /** One attempt, on the same device: another microphone may be in another room. */
  function recover(): void {
    if (isSwitching) return
    markLost()
    switchTo(state.inputDeviceId, true).catch((error: unknown) => {
      logFailure('The microphone is gone', error)
      onDeviceError('audioSource.microphoneFailed')
    })
  }

  /** A loose cable, or a headset that connects again. */
  function recoverReturned(): void {
    if (!state.inputUnavailable || isSwitching) return
    switchTo(state.inputDeviceId, true).catch((error: unknown) =>
      logFailure('The microphone is not back', error),
    )
  }
  navigator.mediaDevices.addEventListener('devicechange', recoverReturned)

  async function switchTo(deviceId: string | null, isStrict: boolean): Promise<void> {
    const isLatest = switches.begin()
    isSwitching = true
    try {
      const opened = await openExactStream(deviceId, isStrict)
      if (isLatest()) install(opened)
      else stopTracks(opened.stream)
    } catch (error) {
      if (isLatest()) throw error
    } finally {
      if (isLatest()) {
        isSwitching = false
        if (!isStrict && hasEnded(tap.stream)) recover()
      }
    }
  }

  return {
    isOfPage: true,
    switchTo,
    applyMute: () => muteTracks(tap.stream, state.micMuted),
    close() {
      navigator.mediaDevices.removeEventListener('devicechange', recoverReturned)
      switches.cancel()
      clearInterval(waking)
      tap.close()
      closeContext(context)
    },
  }
}

/** Null when it is no longer wanted by the time that it is there. */
export async function openPageCapture(deviceId: string | null, needs: CaptureNeeds): Promise<Capture | null> {
  const opened = await openStream(deviceId, needs.isCurrent)
  if (!needs.isCurrent()) {
    stopTracks(opened.stream)
    return null
  }
  let context: AudioContext | undefined
  try {
    context = createCaptureContext(opened.stream)
    if (context.state === 'suspended') wakeContext(context)
    return capturePage(context, opened, needs)
  } catch (error) {
    stopTracks(opened.stream)
    closeContext(context)
    throw error
  }
}
