/** Sends a player's sound to the loudspeaker of the audio settings, or to the default when that fails. */
import { useAudioStreamStore } from '@/audio'
import { useUserConfigStore } from '@/core/deviceSettings'
import { toast } from '@/kit/toast'
import { t } from '@/locales'

/** An audio element or an audio context, where the platform lets it choose. */
export interface Sink {
  readonly sinkId: unknown
  setSinkId(id: string): Promise<void>
}

const DEFAULT_DEVICE = ''

export const canChooseDevice = (target: object | null): target is Sink =>
  target !== null && 'setSinkId' in target

export function createOutputDevice(sinks: () => Sink[]) {
  const userConfig = useUserConfigStore()
  let applying: Promise<void> | null = null

  function configured(): string {
    const id = userConfig.config.audioSource.speakerDeviceId
    // An audio context doesn't know the default by that name.
    return !id || id === 'default' ? DEFAULT_DEVICE : id
  }

  async function route(id: string): Promise<void> {
    for (const sink of sinks()) if (sink.sinkId !== id) await sink.setSinkId(id)
  }

  /** Both players meet the same failure; the first clears the choice, and the second then finds it changed. */
  async function fallBack(failed: string): Promise<void> {
    try {
      if (failed === DEFAULT_DEVICE) throw new Error('The default device itself has failed')
      await route(DEFAULT_DEVICE)
    } catch (error) {
      console.warn('[TTS] no output device can be used:', error)
      if (configured() === failed) toast.error({ message: t('audioSource.speakerFailed'), grouping: true })
      return
    }
    if (configured() !== failed) return
    await useAudioStreamStore().selectSpeaker()
    const switched = t('audio.switchedToDevice', { device: t('audioSource.defaultSpeaker') })
    toast.warning(`${t('audioSource.speakerFailed')}；${switched}`)
  }

  async function followChoice(): Promise<void> {
    let wanted: string
    do {
      wanted = configured()
      try {
        await route(wanted)
      } catch (error) {
        console.warn('[TTS] the output device could not be set:', error)
        if (configured() === wanted) await fallBack(wanted)
      }
    } while (configured() !== wanted)
  }

  return {
    configured,
    isApplied: (): boolean => sinks().every((sink) => sink.sinkId === configured()),
    /** Never fails. */
    apply: (): Promise<void> => (applying ??= followChoice().finally(() => (applying = null))),
    /** The device in use has gone. */
    giveUp: (): Promise<void> => fallBack(configured()),
  }
}
