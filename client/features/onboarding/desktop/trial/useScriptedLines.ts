/** Without a trial the card shows its sample sentences one by one and has the platform speak them. */
import { useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useOnboardingLightMessage } from '@/core/account'
import { t } from '@/locales'
import { isTraditionalChineseAlias, type PairSide } from '../../content/languages'
import { speechSynthesisQueue, type Utterance } from '../../playback/speechSynthesisQueue'
import type { SidePlayback, TranslationPreviewProps } from './types'
import type { CardSources } from './useCardSources'

/**
 * Counted anew whenever `schedule` starts the timer.
 */
const REVEAL_AFTER_MS = 3000

export function useScriptedLines(
  props: TranslationPreviewProps,
  sources: CardSources,
  playback: Record<PairSide, SidePlayback>,
  isGuideSpeaking: () => boolean,
) {
  const message = useOnboardingLightMessage()
  const speech = speechSynthesisQueue(() => message.warning(t('translatePanel.ttsNotSupportedTooltip')))
  // How many sentences are shown. At 0 the lookup at index -1 finds no text, so nothing is spoken.
  const revealed = ref(0)
  const mayPlay = (): boolean => props.running && !isGuideSpeaking()

  function utterance(side: PairSide): Utterance[] {
    const { enabled, volume, delay } = playback[side]
    const text = (side === 'source' ? props.lines : props.targetLines)[revealed.value - 1]
    const language = isTraditionalChineseAlias(props[side]) ? 'zh-TW' : props[side]
    return enabled && volume > 0 && text ? [{ text, language, volume, delay }] : []
  }

  // Stops what is being said first, so changed settings replace it. The translation is queued
  // before the original.
  function speakLastLine(): void {
    speech.stop()
    if (mayPlay()) speech.play([...utterance('target'), ...utterance('source')])
  }

  // One turn of the chain: show, speak, plan the next. While speech keeps the queue busy no timer
  // runs; the watch on `busy` calls `schedule` again when it ends.
  const reveal = useTimeoutFn(
    () => {
      revealed.value += 1
      speakLastLine()
      schedule()
    },
    REVEAL_AFTER_MS,
    { immediate: false },
  )

  function schedule(): void {
    // The sample has to seem heard: either the meter is ready or system sound is on.
    const isHearing = sources.isMeterReady || sources.system
    if (mayPlay() && isHearing && !speech.busy.value && revealed.value < props.lines.length) reveal.start()
    else reveal.stop()
  }

  function restart(): void {
    speech.stop()
    revealed.value = 0
    schedule()
  }

  // Read once at setup, so a card that starts live never gets these watchers.
  if (!props.live) {
    watch([() => props.source, () => props.target, () => props.lines], restart, { immediate: true })
    // A change of volume, delay or switch repeats the latest sentence with the new settings.
    watch(playback, speakLastLine)
    watch([() => props.running, () => sources.microphone, () => sources.system], ([running, ...switches]) => {
      // Speech also stops once both inputs are off.
      if (!running || !switches.includes(true)) speech.stop()
      schedule()
    })
    watch([speech.busy, isGuideSpeaking, () => sources.isMeterReady], schedule)
  }

  return { revealed, isSpeaking: speech.busy, stopSpeaking: speech.stop }
}
