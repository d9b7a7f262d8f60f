/** The one player of a viewer: replaced with the language, and made ready whenever it may have fallen asleep. */
import { shallowRef } from 'vue'
import { phoneAudioPort } from '@/audio/phone'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { TtsSound } from '@/realtime/task'

const AUDIO_USAGE = 'viewer'
const NOTICE_MS = 3000
const NOTICE_AT_MOST_EVERY_MS = 5000

type Operation = 'preparePlayback' | 'recoverPlayback'

const logFailure = (error: unknown): false => {
  console.warn('[viewer-tts] Playback failed:', error)
  return false
}

export function createViewerPlayer(createSound: (pair: string) => TtsSound) {
  const current = shallowRef<{ pair: string; sound: TtsSound } | null>(null)
  let generation = 0
  let closing: Promise<unknown> | null = null
  let running: { sound: TtsSound; operation: Operation; result: Promise<boolean> } | null = null
  let noticedAt = -Infinity

  function showUnavailable(): void {
    if (Date.now() - noticedAt < NOTICE_AT_MOST_EVERY_MS) return
    noticedAt = Date.now()
    toast.info({ message: t('speechShare.viewerPlaybackUnavailable'), duration: NOTICE_MS, showClose: false })
  }

  async function perform(sound: TtsSound, operation: Operation, before?: Promise<unknown>): Promise<boolean> {
    if (before) await before
    const session = phoneAudioPort.getMobileAudioSession()
    if (current.value?.sound !== sound) return false
    if (session) await session.setUsage(AUDIO_USAGE, { mode: 'playback', backgroundAllowed: true })
    return sound[operation]()
  }

  /** One at a time; whoever asks for the one that runs shares its result. */
  async function run(operation: Operation, notify: boolean): Promise<boolean> {
    const sound = current.value?.sound
    if (!sound) return false
    const before = running?.sound === sound ? running : null
    const own =
      before?.operation === operation
        ? before
        : { sound, operation, result: perform(sound, operation, before?.result).catch(logFailure) }
    running = own
    const isReady = await own.result
    if (running === own) running = null
    if (current.value?.sound !== sound) return false
    if (!isReady && notify) showUnavailable()
    return isReady
  }

  function disposeViewerTts(): void {
    const sound = current.value?.sound
    if (!sound) return
    current.value = null
    const released = phoneAudioPort.getMobileAudioSession()?.setUsage(AUDIO_USAGE, null)
    closing = Promise.all([sound.dispose(), released])
      .catch(logFailure)
      .finally(() => (closing = null))
  }

  /** No player for the empty pair. The first one is made and prepared within this call. */
  async function playFor(pair: string): Promise<void> {
    const own = ++generation
    disposeViewerTts()
    // A phone has one audio session, which the former player has to give up first.
    if (closing) await closing
    if (!pair || own !== generation) return
    current.value = { pair, sound: createSound(pair) }
    await run('preparePlayback', true)
  }

  return { current, playFor, recover: (notify: boolean) => run('recoverPlayback', notify) }
}
