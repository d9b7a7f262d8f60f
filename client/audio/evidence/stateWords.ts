/*
 * Packs a snapshot of the capture state into two integers by shifting small fields to fixed
 * offsets and joining them with OR. List positions and yes/no flags fill the first word; the
 * second holds five flags for each of three streams, then two for shared tracks. Nothing masks a
 * field, so each value must fit the bits before the next offset.
 */
import { isNativeCaptureActive, type CaptureState } from '../state'
import { sharesAudioTrack } from '../streams'

/**
 * Two bits hold positions 0 to 3, so a fifth entry would spill into the flags that start at bit 2.
 */
const DEVICE_STATES = ['NO_DEVICE', 'INITIALIZING', 'READY', 'ERROR']
const RECORDING_STATES = ['IDLE', 'RECORDING', 'PAUSED']
const CONTEXT_STATES = ['none', 'suspended', 'running', 'closed', 'interrupted']
const SOURCE_TYPES = ['none', 'microphone', 'system', 'mixed']
const STREAM_BITS = 5

/**
 * A missing value is looked up as 'none'; whatever the list lacks becomes 0, the same as its first
 * entry.
 */
const position = (list: string[], value: string | null | undefined): number =>
  Math.max(0, list.indexOf(value ?? 'none'))

/**
 * The first argument lands in the lowest bit: flags(false, true, false, false) is 0b0010.
 */
const flags = (...values: boolean[]): number =>
  values.reduce((bits, value, index) => bits | (Number(value) << index), 0)

/** The store (first word) and its three streams (second word) at this moment, as bits. */
export function readAudioEvidenceState(state: CaptureState): [number, number] {
  const store =
    position(DEVICE_STATES, state.deviceState) |
    (flags(state.microphoneEnabled, state.systemEnabled, state.initialized, state.isSwitchingAudioSource) <<
      2) |
    (position(RECORDING_STATES, state.recordingState) << 6) |
    (position(CONTEXT_STATES, state.audioContext?.state) << 8) |
    (position(SOURCE_TYPES, state.currentSourceType) << 11) |
    (flags(
      isNativeCaptureActive(state),
      navigator.userActivation?.isActive ?? false,
      window.isSecureContext,
      navigator.onLine,
      document.hidden,
    ) <<
      13)

  const { activeStream, cachedMicrophoneStream, lastValidSystemStream } = state
  const streams = [activeStream, cachedMicrophoneStream, lastValidSystemStream].reduce(
    (bits, stream, index) => bits | (describeStream(stream) << (index * STREAM_BITS)),
    0,
  )
  // Bits 15 and 16, right above the three groups of STREAM_BITS; the shift below must grow with
  // them.
  const shared = flags(
    sharesAudioTrack(activeStream, cachedMicrophoneStream),
    sharesAudioTrack(activeStream, lastValidSystemStream),
  )
  return [store, streams | (shared << 15)]
}

function describeStream(stream: MediaStream | null): number {
  const tracks = stream?.getAudioTracks() ?? []
  return flags(
    stream !== null,
    tracks.length === 0,
    tracks.some((track) => track.readyState === 'ended'),
    tracks.some((track) => track.muted),
    tracks.some((track) => track.readyState === 'live'),
  )
}
