/** Chooses how a player reaches the loudspeaker, for its whole life. */
import { ref, shallowRef, type Ref } from 'vue'
import { iosBroadcastActive, phoneAudioPort } from '@/audio/phone'
import { useUserConfigStore } from '@/core/deviceSettings'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { useElementOutput } from './elementOutput'
import { healthOf } from './health'
import { useNativeOutput } from './nativeOutput'
import type { NativeTtsPlayer, OutputContext, SpeechOutput } from './types'

export interface OutputOptions extends Pick<OutputContext, 'volume' | 'onUnplayable'> {
  panel: number
  /**
   * Goes into the reports as playbackEnabled; neither path holds back a clip because of it.
   */
  isAllowed: Readonly<Ref<boolean>>
  externalPlayer?: NativeTtsPlayer
}

export function createOutput(options: OutputOptions): SpeechOutput {
  const userConfig = useUserConfigStore()
  const isPlaying = ref(false)
  const health = shallowRef(healthOf('idle'))
  const isDisposed = (): boolean => health.value.state === 'disposed'

  const report: OutputContext['report'] = (event, player) => {
    const { microphoneDeviceId: requestedId, speakerDeviceId: speakerId } = userConfig.config.audioSource
    void phoneAudioPort.reportAndroidAudioOperation(event, { requestedId })
    void phoneAudioPort.reportIosAudioSnapshot(event, {
      requestedId,
      speakerId,
      player,
      internalActive: iosBroadcastActive.value,
      playbackEnabled: options.isAllowed.value,
      health: { ...health.value },
      panelIndex: options.panel,
    })
  }
  // For setState, 'disposed' is final: a late 'playing' changes neither isPlaying nor health.
  // isPlaying is written first, so a synchronous watcher on it still reads the previous health.
  const setState: OutputContext['setState'] = (state) => {
    isPlaying.value = state === 'playing' && !isDisposed()
    if (!isDisposed()) health.value = healthOf(state)
  }

  const context = { ...options, isPlaying, health, report, setState }
  const observeProgress = isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_TTS_PLAYBACK_PROGRESS)
  // The phone's own player comes first, then the one the caller brought; with neither, an audio
  // element plays.
  const native = phoneAudioPort.createMobileTtsPlayback({ observeProgress }) ?? options.externalPlayer
  const path = native ? useNativeOutput(native, context) : useElementOutput(context)

  return {
    ...path,
    isPlaying,
    health,
    report,
    // Stands after the spread to replace the path's own stop. The native path keeps its last clip
    // after dispose, and would pass a late stop on to a disposed player.
    stop: () => void (isDisposed() || path.stop()),
    dispose() {
      // Comes before the path is taken down, so that isPlaying is false at once and setState
      // ignores whatever the teardown sets off.
      setState('disposed')
      return path.dispose()
    },
  }
}
