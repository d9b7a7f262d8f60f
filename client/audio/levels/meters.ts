/*
 * Turns live streams into the volume numbers held in the capture state, and feeds the same
 * readings to the volume history. Each meter pairs a level tap with an interval timer that runs
 * only while a tap exists and the interface is in the foreground. The combined meter follows the
 * active stream and, unless the source is mixed, also sets the microphone and system levels; for a
 * mixed source the split meters set those two.
 */
import { isUiForeground } from '@/core/platform'
import { isWindowsNativeMixActive, type CaptureState } from '../state'
import { isLiveStream } from '../streams'
import { tapLevel, type LevelTap } from './levelTap'
import type { VolumeHistory } from './volumeHistory'

const METER_PERIOD_MS = 100

/** The three levels of the interface, read from analysers on the store's graph. */
export interface LevelMeters {
  /** Meters the active stream, whatever it is made of. */
  setupCombinedLevelAnalyser(context: AudioContext, stream: MediaStream): void
  stopCombinedLevelMeter(): void
  /** Meters both halves of a mixed source. */
  setupSplitLevelAnalysers(context: AudioContext): void
  stopSplitLevelMeters(): void
  /** In the background nobody looks: the analysers stay, the reading stops. */
  pauseMeters(): void
  resumeMeters(): void
}

interface Meter {
  attach(context: AudioContext, stream: MediaStream): void
  release(): void
  pause(): void
  resume(): void
}

function createMeter(onLevel: (level: number) => void): Meter {
  let tap: LevelTap | null = null
  let timer: ReturnType<typeof setInterval> | undefined

  const pause = (): void => {
    clearInterval(timer)
    timer = undefined
  }
  const resume = (): void => {
    // Clearing first keeps a second resume from leaving two intervals running. In the background
    // no timer starts, but the tap remains for a later resume.
    pause()
    if (!tap || !isUiForeground.value) return
    timer = setInterval(() => tap && onLevel(tap.read()), METER_PERIOD_MS)
  }
  const release = (): void => {
    pause()
    tap?.release()
    tap = null
  }
  return {
    attach(context, stream) {
      // The old tap is let go before a new one is made, so a meter holds at most one.
      release()
      tap = tapLevel(context, stream)
      resume()
    },
    release,
    pause,
    resume,
  }
}

export function createLevelMeters(
  state: CaptureState,
  history: Pick<VolumeHistory, 'recordVolumeSample'>,
): LevelMeters {
  const combined = createMeter((heard) => {
    const source = state.currentSourceType
    // The sound of the Windows helper is in the mix, but in no stream.
    const level = isWindowsNativeMixActive(state) ? Math.max(heard, state.systemVolume) : heard
    // Samples are recorded before the check for an unchanged level, so a steady sound still fills
    // the history. With the Windows mix active, a heard level of 20 and a system volume of 35 give
    // 35.
    history.recordVolumeSample('combined', level)
    // An unmixed source has no other part, so the combined reading counts as its own.
    if (source === 'microphone' || source === 'system') history.recordVolumeSample(source, level)
    if (level === state.volume) return
    state.volume = level
    // The split meters own both levels of a mix; writing here would overwrite them.
    if (source === 'mixed') return
    state.microphoneVolume = source === 'microphone' ? level : 0
    state.systemVolume = source === 'system' ? level : 0
  })
  const microphone = createMeter((level) => {
    history.recordVolumeSample('microphone', level)
    state.microphoneVolume = level
  })
  const system = createMeter((level) => {
    history.recordVolumeSample('system', level)
    state.systemVolume = level
  })
  const all = [combined, microphone, system]

  function attach(meter: Meter, context: AudioContext, stream: MediaStream): void {
    try {
      meter.attach(context, stream)
    } catch (error) {
      // Sound without a meter is worth more than no sound.
      console.error('[AudioStream] level meter failed:', error)
      // A failed meter is left without tap or timer, and the caller carries on.
      meter.release()
    }
  }

  function stopSplitLevelMeters(): void {
    microphone.release()
    system.release()
    state.microphoneVolume = 0
    state.systemVolume = 0
  }

  return {
    setupCombinedLevelAnalyser(context, stream) {
      combined.release()
      // `attach` swallows errors, so without this reset a failure would leave the old stream's
      // level standing.
      state.volume = 0
      attach(combined, context, stream)
    },
    stopCombinedLevelMeter() {
      combined.release()
      state.volume = 0
    },
    setupSplitLevelAnalysers(context) {
      // Both levels drop to 0 first, so a half that gets no meter below doesn't keep an outdated
      // value.
      stopSplitLevelMeters()
      const { cachedMicrophoneStream, lastValidSystemStream } = state
      if (state.microphoneEnabled && isLiveStream(cachedMicrophoneStream)) {
        attach(microphone, context, cachedMicrophoneStream)
      }
      // While native Windows system audio is active the stream gets no meter, even if it is live.
      if (
        state.systemEnabled &&
        !state.nativeWindowsSystemAudioActive &&
        isLiveStream(lastValidSystemStream)
      ) {
        attach(system, context, lastValidSystemStream)
      }
    },
    stopSplitLevelMeters,
    pauseMeters: () => all.forEach((meter) => meter.pause()),
    resumeMeters: () => all.forEach((meter) => meter.resume()),
  }
}
