/** How loud the chosen microphone is, for as long as it is asked for. It never throws. */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, watch } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { DEFAULT_DEVICE } from './headset'
import { closeContext, followLoudness, MOST_LEVEL, VOLUME_PER_LEVEL } from './levels'
import { createMicrophoneChoice, type MicrophoneOptions } from './microphoneChoice'
import { hasErrorName, isRefusal, stopTracks } from './permissions'

/**
 * A root mean square of 0.17 reaches the cap: 0.17 × 300 = 51, which is 17 levels of 3.
 */
const VOLUME_PER_RMS = 300
const FFT_SIZE = 1024

/**
 * `exact` makes the browser fail when the device is missing instead of opening another one, and
 * `open` and `fail` build on that error. Without an id the system chooses.
 */
const openMicrophone = (deviceId?: string): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({
    audio: {
      ...(deviceId && { deviceId: { exact: deviceId } }),
      echoCancellation: true,
      noiseSuppression: true,
    },
  })

export function microphoneLevelMeter(
  isActive: () => boolean,
  onError: (wasRefused: boolean, error: unknown) => void,
  options: MicrophoneOptions = {},
) {
  const { browserDefault, ...choice } = createMicrophoneChoice(isActive, options)
  const { selected, refreshDevices } = choice
  /** 0 to 51. */
  const volume = ref(0)
  const ready = ref(false)
  const starts = createLatest()
  // These three belong to the start that is current. `stop` releases and clears them together, so
  // it can be called again when nothing is open.
  let stream: MediaStream | undefined
  let context: AudioContext | undefined
  let stopMeasuring: (() => void) | undefined

  const isChosen = (): boolean => selected.value !== DEFAULT_DEVICE
  const namesDefault = (): boolean => Boolean(options.useBrowserDefault) && !isChosen()

  function stop(): void {
    starts.cancel()
    stopMeasuring?.()
    stopTracks(stream)
    closeContext(context)
    stream = context = stopMeasuring = undefined
    volume.value = 0
    ready.value = false
  }

  /** A chosen microphone that was unplugged gives way to the default without a message. */
  async function fail(error: unknown, isCurrent: IsCurrent): Promise<void> {
    // If the refresh finds the chosen device gone, it changes `selected`. That makes `isCurrent`
    // false, so this call ends silently, and the watcher on `selected` starts the default. If the
    // device is still listed, the error is reported.
    if (isCurrent() && !isRefusal(error) && isChosen()) await refreshDevices()
    if (!isCurrent()) return
    stop()
    onError(isRefusal(error), error)
  }

  async function open(deviceId: string | undefined, isCurrent: IsCurrent): Promise<MediaStream> {
    try {
      return await openMicrophone(deviceId)
    } catch (error) {
      const isMissing = hasErrorName(error, 'OverconstrainedError', 'NotFoundError')
      // Only a default that was looked up by name is tried again without an id. A microphone that
      // the user chose fails here, so that `fail` can bring the selection back to the default.
      if (isMissing && deviceId && namesDefault() && isCurrent()) return openMicrophone()
      throw error
    }
  }

  async function measure(opened: MediaStream, isCurrent: IsCurrent): Promise<void> {
    context = new AudioContext()
    const analyser = context.createAnalyser()
    analyser.fftSize = FFT_SIZE
    context.createMediaStreamSource(opened).connect(analyser)
    await context.resume()
    if (!isCurrent()) return
    ready.value = true
    // Browsers fire `ended` when the device goes away, not when `stop` is called on the track, so
    // stopping the meter doesn't land in `fail`.
    for (const track of opened.getTracks()) track.addEventListener('ended', () => void fail(null, isCurrent))
    stopMeasuring = followLoudness(analyser, (rms) => {
      volume.value = Math.min(MOST_LEVEL * VOLUME_PER_LEVEL, rms * VOLUME_PER_RMS)
    })
  }

  async function start(namedDefault?: string): Promise<void> {
    stop()
    if (!isActive()) return
    // Comes after `stop`, which cancels the starts before it and would cancel this one too.
    const isNewest = starts.hold()
    const wanted = selected.value
    // Asked again after the waits below, since the step can close or the choice can change during
    // each of them.
    const isCurrent = (): boolean => isNewest() && isActive() && selected.value === wanted
    try {
      if (!namedDefault && (namesDefault() || isChosen())) await refreshDevices()
      if (!isCurrent()) return
      const deviceId = isChosen() ? wanted : (namedDefault ?? (namesDefault() ? browserDefault() : undefined))
      const opened = await open(deviceId, isCurrent)
      // The stream isn't in `stream` yet, so `stop` couldn't have released it; an outdated start
      // has to do so itself.
      if (!isCurrent()) return stopTracks(opened)
      stream = opened
      // With the permission the devices have got their names.
      const refreshed = refreshDevices()
      // The default should be named, but its id was still hidden before the permission. Once the
      // list has ids, the meter starts over with the named one. That second start has a
      // `deviceId`, so it doesn't come back here.
      if (namesDefault() && !deviceId) {
        await refreshed
        if (!isCurrent()) return
        if (browserDefault()) return start(browserDefault())
      }
      await measure(opened, isCurrent)
    } catch (error) {
      await fail(error, isCurrent)
    }
  }

  // Covers the cases in which `start` doesn't read the list before it opens a microphone: an
  // inactive meter, and a default left to the system.
  if (!isActive() || !(namesDefault() || isChosen())) void refreshDevices()
  watch([isActive, selected], () => void start(), { immediate: true })
  useEventListener(navigator.mediaDevices, 'devicechange', refreshDevices)
  onScopeDispose(stop)

  return { ...choice, volume, ready }
}
