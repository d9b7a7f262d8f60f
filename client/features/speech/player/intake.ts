/** What a player accepts: finished translations, and audio that the service has synthesised on its own. */
import type { Ref } from 'vue'
import { fieldsOf } from '@shared/util/record'
import { fetchTtsProviderAvailability, matchesSpeechPair } from '@/realtime/speech'
import type { TtsSound } from '@/realtime/task'
import { createClip } from './clips'
import type { Playback } from './playback'
import type { PlayerSettings } from './playerSettings'

export interface IntakeOptions {
  settings: PlayerSettings
  playback: Playback
  isServerSpeaking: Readonly<Ref<boolean>>
  isAllowed: Readonly<Ref<boolean>>
  isDisposed: Readonly<Ref<boolean>>
  onBlocked(): void
}

/**
 * Blank text counts as missing: '  ' is as empty as ''.
 */
const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

/**
 * Both entrances check, queue and then call goOn. They differ in what they refuse: sentences are
 * turned away while the service speaks, audio while the player is paused.
 */
export function createIntake(options: IntakeOptions) {
  const { settings, playback, isServerSpeaking, isAllowed, isDisposed, onBlocked } = options
  let isReEnabling = false

  /** The user wants speech, and it was switched off for want of a voice. Perhaps there is one now. */
  async function tryToReEnable(queueAgain: () => void): Promise<void> {
    // One attempt at a time: a sentence that arrives during it is dropped, and only the one that
    // began it is queued again. If the saved setting is off, the user wants silence and nothing is
    // tried.
    if (isReEnabling || !settings.isSavedOn()) return
    isReEnabling = true
    // Taken before the request, so that a clearing during the wait is noticed and the old sentence
    // isn't spoken after it.
    const isStillWanted = playback.holdUntilCleared()
    try {
      await fetchTtsProviderAvailability(true)
      // Switched on meanwhile, later sentences may have been spoken already.
      if (settings.options.enabled || !isStillWanted()) return
      // This check may switch the option on, which is why it is read once more below.
      settings.checkLanguageSupport()
      if (settings.options.enabled) queueAgain()
    } catch (error) {
      console.warn('[TTS] speech was not switched on again:', error)
    } finally {
      isReEnabling = false
    }
  }

  const addSentenceToQueue: TtsSound['addSentenceToQueue'] = (text, transType, key, how) => {
    if (isDisposed.value || isServerSpeaking.value) return
    // Comes before the checks of text and pair. They aren't lost, since queueAgain runs the whole
    // function anew.
    if (!settings.options.enabled)
      return void tryToReEnable(() => addSentenceToQueue(text, transType, key, how))
    if (!isFilled(text) || !matchesSpeechPair(transType, settings.options.langPair, how?.matchTargetOnly))
      return
    // Reached with the option on, so here it is iosBroadcastActive that forbids speech. The
    // sentence is dropped and reported, not kept for later.
    if (!isAllowed.value) return onBlocked()
    playback.queue.addSentence({ text: text.trim(), transType, sentenceKeys: [key].filter(isFilled) })
    playback.goOn()
  }

  function handleTtsAudioData(transType: string, data: unknown): void {
    // The data is of unknown shape, so each field is tested before use. A differing pair is passed
    // over silently, while missing audio or text is logged.
    const { audioDataBase64, text, sentenceKeys: keys, transType: spokenPair } = fieldsOf(data)
    if (isDisposed.value || spokenPair !== transType || playback.isPaused.value) return
    if (!isAllowed.value) return onBlocked()
    if (!isFilled(audioDataBase64) || !isFilled(text)) return console.error('[TTS] audio or text is missing')
    // Keys lose blanks and repetitions: ['a', 'a', ''] becomes ['a'], and anything but an array
    // becomes [].
    const sentenceKeys = [...new Set(Array.isArray(keys) ? keys.filter(isFilled) : [])]
    try {
      playback.queue.addClip(createClip({ audioDataBase64, text, transType, sentenceKeys }))
      playback.goOn()
    } catch (error) {
      console.error('[TTS] the audio could not be read:', error)
      // Decoding throws for broken or empty audio. The clip never enters the queue, and the status
      // makes isAudible false.
      playback.exposed.lastPlayStatus.value = 'error'
    }
  }

  return { addSentenceToQueue, handleTtsAudioData }
}
