/** The iPhone app plays a viewer's speech itself, so that it goes on behind other apps. Nothing here throws. */
import { PHONE_PLUGIN, type PhoneListenerHandle, phonePlugin } from '@/core/platform'
import type { NativeTtsPlayer } from '@/features/speech'

interface PlaybackChange {
  playbackId: string
  state: string
}

interface ViewerTtsPlugin {
  prepareViewerTtsAudioSession(): Promise<{ prepared?: boolean }>
  playViewerTtsAudio(clip: { playbackId: string; audioDataBase64: string; volume: number }): Promise<{
    started?: boolean
  }>
  setViewerTtsPlaybackVolume(options: { volume: number }): Promise<unknown>
  stopViewerTtsAudio(): Promise<unknown>
  releaseViewerTtsAudioSession(): Promise<unknown>
  addListener(
    event: 'viewerTtsPlaybackStateChanged',
    listener: (change: PlaybackChange) => void,
  ): Promise<PhoneListenerHandle>
}

/**
 * Undefined stands both for a missing plugin and for a failed call, so callers need to test only
 * the answer. The await inside the try matters: without it a rejected call would get past the
 * catch.
 */
async function attempt<Answer>(what: string, call: (plugin: ViewerTtsPlugin) => Promise<Answer>) {
  try {
    const plugin = phonePlugin<ViewerTtsPlugin>(PHONE_PLUGIN.rovaraDir)
    return plugin ? await call(plugin) : undefined
  } catch (error) {
    console.warn(`[viewer-tts] Failed to ${what}:`, error)
    return undefined
  }
}

export function createIosViewerTtsPlayer(): NativeTtsPlayer {
  // Callbacks by playbackId. An entry also means that its clip is still wanted, which is how stop
  // and dispose reach a play that is still waiting.
  const onEndedOf = new Map<string, () => void>()
  let listening: Promise<PhoneListenerHandle> | undefined
  let playbacks = 0
  let isDisposed = false

  function onChange({ playbackId, state }: PlaybackChange): void {
    const onEnded = onEndedOf.get(playbackId)
    // Removed before it is called, so that a repeated event finds nothing. A 'stopped' clip loses
    // its callback unheard; any other state counts as the end.
    onEndedOf.delete(playbackId)
    if (state !== 'stopped') onEnded?.()
  }

  // Keeps the promise and not the handle, so that calls that overlap share one registration
  // instead of adding a listener each.
  const listen = (plugin: ViewerTtsPlugin) =>
    (listening ??= plugin.addListener('viewerTtsPlaybackStateChanged', onChange))

  async function prepare(): Promise<boolean> {
    if (isDisposed) return false
    const answer = await attempt('prepare native iOS playback', async (plugin) => {
      await listen(plugin)
      // dispose may have run during the wait for the listener, and the session it released must
      // not be prepared again.
      return isDisposed ? undefined : plugin.prepareViewerTtsAudioSession()
    })
    return answer?.prepared === true
  }

  return {
    prepare,
    recover: prepare,
    async play({ audioDataBase64, volume, onEnded }) {
      if (isDisposed || !audioDataBase64) return false
      // The counter keeps two clips of the same millisecond apart.
      const playbackId = `viewer_tts_${Date.now()}_${++playbacks}`
      // Entered before the phone is asked, so that an event that overtakes the answer still finds
      // its callback.
      onEndedOf.set(playbackId, onEnded)
      const answer = await attempt('start native iOS playback', async (plugin) => {
        await listen(plugin)
        // A stop during the wait for the listener has emptied the map; the clip is then not
        // started and play answers false.
        const isStillWanted = onEndedOf.has(playbackId)
        return isStillWanted ? plugin.playViewerTtsAudio({ playbackId, audioDataBase64, volume }) : undefined
      })
      // A clip that didn't start has no end to tell of; the caller learns of it from the false.
      if (!answer?.started) onEndedOf.delete(playbackId)
      return answer?.started === true
    },
    async setVolume(volume) {
      if (isDisposed) return
      await attempt('update native iOS playback volume', (plugin) =>
        plugin.setViewerTtsPlaybackVolume({ volume }),
      )
    },
    async stop() {
      // Cleared before the phone is asked, so that no event caused by the stop is taken for a
      // clip's natural end.
      onEndedOf.clear()
      if (!isDisposed) await attempt('stop native iOS playback', (plugin) => plugin.stopViewerTtsAudio())
    },
    async dispose() {
      if (isDisposed) return
      // Set before the first await, so that a second dispose, or a play or prepare that comes
      // meanwhile, turns back at once.
      isDisposed = true
      onEndedOf.clear()
      await attempt('release native iOS playback', (plugin) => plugin.releaseViewerTtsAudioSession())
      // An attempt of its own, so that the listener goes even when the release has failed. It
      // waits for a registration that is still under way; if there was none, nothing is removed.
      await attempt('remove native iOS playback listener', async () => (await listening)?.remove())
    },
  }
}
