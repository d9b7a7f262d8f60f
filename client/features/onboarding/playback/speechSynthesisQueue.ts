/*
 * Speaks a list of texts one after another through the browser's speech synthesis. `play` stops
 * whatever came before, then `speakInTurn` speaks the head of the list and calls itself with the
 * rest once that line has ended. The event handlers ask `isCurrent` first, so a list that was
 * stopped or replaced can no longer change the refs or start another line.
 */
import { onScopeDispose, ref } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { clampVolume } from '@/kit/audioElement'

export interface Utterance {
  text: string
  /** A BCP 47 tag. */
  language: string
  volume: number
  /** Seconds to wait before it. */
  delay: number
}

/** Speaks lines in order with the device's own voices. `onUnsupported` hears that there are none, or that one failed. */
export function speechSynthesisQueue(onUnsupported: () => void) {
  const speaking = ref(false)
  const busy = ref(false)
  const lists = createLatest()
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop(): void {
    lists.cancel()
    clearTimeout(timer)
    // The engine is shared by the whole page, so an idle queue must not cancel other speech. Where
    // the API is absent `busy` stays false, so this never touches a missing global.
    if (busy.value) speechSynthesis.cancel()
    speaking.value = busy.value = false
  }

  function giveUp(): void {
    stop()
    onUnsupported()
  }

  function speakInTurn([first, ...rest]: readonly Utterance[], isCurrent: IsCurrent): void {
    speaking.value = false
    // `busy` also covers the delay before a line, while `speaking` waits for the engine's own
    // start event.
    busy.value = first !== undefined
    if (!first) return
    const utterance = new SpeechSynthesisUtterance(first.text)
    utterance.lang = first.language
    utterance.volume = clampVolume(first.volume)
    utterance.addEventListener('start', () => isCurrent() && (speaking.value = true))
    utterance.addEventListener('end', () => isCurrent() && speakInTurn(rest, isCurrent))
    utterance.addEventListener('error', () => isCurrent() && giveUp())
    timer = setTimeout(() => speechSynthesis.speak(utterance), Math.max(0, first.delay) * 1000)
  }

  function play(utterances: readonly Utterance[]): void {
    stop()
    if (utterances.length === 0) return
    if (typeof speechSynthesis === 'undefined') giveUp()
    else speakInTurn(utterances, lists.hold())
  }

  onScopeDispose(stop)
  return { speaking, busy, play, stop }
}
