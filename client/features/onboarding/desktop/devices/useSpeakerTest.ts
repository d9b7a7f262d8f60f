/** Plays the test clip on the chosen speaker and tells how loud it is. */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { useAudioStreamStore } from '@/audio'
import { silence } from '@/kit/audioElement'
import { getCurrentLocale } from '@/locales'
import { getSpeakerTestAudioUrl } from '../../content/media'
import { DEFAULT_DEVICE } from './headset'
import { closeContext, followLoudness, MOST_LEVEL } from './levels'

/**
 * Rounded up, so that the faintest sound counts as one level: 0.043 gives 4.3 and thus 5. Anything
 * above 0.16 reaches the most, 17.
 */
const LEVEL_PER_RMS = 100
const FFT_SIZE = 256

interface Output {
  setSinkId(deviceId: string): Promise<void>
}
const canChooseOutput = (player: object): player is Output => 'setSinkId' in player

/**
 * A player that can't choose its output is good enough for the default speaker. For another one it
 * throws, since the clip would otherwise be heard in the wrong place.
 */
async function setOutput(player: object, deviceId: string): Promise<void> {
  if (canChooseOutput(player)) await player.setSinkId(deviceId === DEFAULT_DEVICE ? '' : deviceId)
  else if (deviceId !== DEFAULT_DEVICE) throw new Error('Output selection unavailable')
}

function createTestClip(speaker: () => string) {
  const playing = ref(false)
  /** The clip has started or has been heard to its end. */
  const played = ref(false)
  const level = ref(0)
  // The clip that counts now. `play` and `end` compare theirs with it to notice that they have
  // been replaced or stopped.
  let audio: HTMLAudioElement | undefined
  let context: AudioContext | undefined
  let stopMeasuring: (() => void) | undefined

  // Leaves `played` alone, because `end` stops a clip that was heard to its end and that has to
  // stay known.
  function stop(): void {
    stopMeasuring?.()
    if (audio) silence(audio)
    closeContext(context)
    audio = context = stopMeasuring = undefined
    playing.value = false
    level.value = 0
  }

  function end(clip: HTMLAudioElement, wasHeard: boolean): void {
    // A late event from a replaced clip must not stop the one that followed it.
    if (clip !== audio) return
    played.value = wasHeard
    stop()
  }

  /** Through a context that can't choose its output, the clip would sound on the wrong speaker: no level then. */
  async function route(clip: HTMLAudioElement): Promise<void> {
    if (!('setSinkId' in AudioContext.prototype)) return setOutput(clip, speaker())
    // Stored before the first wait, so that a `stop` in the meantime can close it.
    const graph = (context = new AudioContext())
    const analyser = graph.createAnalyser()
    analyser.fftSize = FFT_SIZE
    // Once the element feeds the graph, it no longer sounds by itself. Without the connection to
    // `destination` the test would be silent, and the speaker has to be set on the context rather
    // than on the clip.
    graph.createMediaElementSource(clip).connect(analyser).connect(graph.destination)
    stopMeasuring = followLoudness(analyser, (rms) => {
      level.value = Math.min(MOST_LEVEL, Math.ceil(rms * LEVEL_PER_RMS))
    })
    await setOutput(graph, speaker())
    await graph.resume()
  }

  async function play(): Promise<void> {
    stop()
    played.value = false
    // A fresh element for each run, as an element can be tied to only one media element source.
    const clip = (audio = new Audio(getSpeakerTestAudioUrl(getCurrentLocale())))
    clip.addEventListener('ended', () => end(clip, true))
    clip.addEventListener('error', () => end(clip, false))
    try {
      await route(clip)
      // While the route was being set up, another `play` or a `stop` may have taken over.
      if (clip === audio) await clip.play()
      if (clip === audio) played.value = playing.value = !clip.paused
    } catch {
      // A refused autoplay, for one; the play button is the way on.
      end(clip, false)
    }
  }

  return { playing, played, level, play, stop }
}

export function useSpeakerTest(isPreview: boolean, onRefused: () => void) {
  const store = useAudioStreamStore()
  const speaker = ref(DEFAULT_DEVICE)
  const clip = createTestClip(() => speaker.value)
  const choices = createLatest()

  const followStore = (): void => void (speaker.value = store.currentSpeakerId || DEFAULT_DEVICE)

  // The speaker is set before the clip plays, because `route` reads it then. `play` deals with its
  // own failures, so the `catch` here is for a store that couldn't switch; the selection then
  // returns to what the store still uses. Only the latest choice may play or report.
  async function choose(deviceId: string): Promise<void> {
    const isNewest = choices.begin()
    clip.stop()
    clip.played.value = false
    speaker.value = deviceId
    try {
      if (!isPreview) await store.selectSpeaker(deviceId === DEFAULT_DEVICE ? null : deviceId)
      if (isNewest()) await clip.play()
    } catch {
      if (!isNewest()) return
      followStore()
      onRefused()
    }
  }

  async function refreshSpeakers(): Promise<void> {
    await store.getSpeakerSources()
    followStore()
  }

  // The preview neither reads nor changes the speaker in the store.
  if (!isPreview) {
    followStore()
    void refreshSpeakers()
    useEventListener(navigator.mediaDevices, 'devicechange', refreshSpeakers)
  }
  // Plays as soon as the test opens, and again from the start in the new language when the locale
  // changes.
  watch(getCurrentLocale, clip.play, { immediate: true })
  onScopeDispose(() => {
    // Otherwise a choice that still waits for the store would start the clip after the scope has
    // gone.
    choices.cancel()
    clip.stop()
  })

  return { ...clip, speaker, speakers: () => store.speakerSources, choose }
}
