/** Who speaks in a viewer's transcript, kept in step with the presenter's names and corrections. */
import { computed, type Ref, shallowReactive, shallowRef, watch } from 'vue'
import type { ShareSpeakerStateMessage } from '@shared/service/shareSocket'
import { WsAction } from '@shared/service/socketActions'
import type { WebsocketClient } from '@/realtime/line'
import {
  buildViewerSpeakerList,
  NO_SPEAKER_CHANGES,
  reduceShareSpeakerState,
  resolveViewerSentenceSpeaker,
  type ViewerSpeakerState,
} from './speakerState'
import { createSpeakerSync } from './speakerSync'
import type { HeardSentence, ViewerTranscript } from './viewerTranscript'

export interface ViewerSpeakersOptions {
  socket: Pick<WebsocketClient, 'send'>
  transcript: Pick<ViewerTranscript, 'sentences' | 'reapplySpeakers'>
  /** The share has speaker labels. */
  isEnabled: Readonly<Ref<boolean>>
}

export function createViewerSpeakers({ socket, transcript, isEnabled }: ViewerSpeakersOptions) {
  const state = shallowRef(NO_SPEAKER_CHANGES)
  const seenIds = shallowReactive(new Set<string>())
  const sync = createSpeakerSync((request) => socket.send(WsAction.SHARE_SPEAKER_SYNC, request))

  function change(next: ViewerSpeakerState): void {
    if (next === state.value) return
    state.value = next
    transcript.reapplySpeakers()
  }

  /** The newest first: those are on the screen. */
  function askAboutAllSentences(): void {
    const sentences = transcript.sentences().sort((a, b) => b.startTime - a.startTime)
    sync.start(sentences.map(({ sentenceId, segmentIndex }) => ({ sentenceId, segmentIndex })))
  }

  function forgetChanges(): void {
    sync.stop()
    change(NO_SPEAKER_CHANGES)
  }
  watch(isEnabled, (is) => is || forgetChanges(), { flush: 'sync' })

  return {
    list: computed(() => buildViewerSpeakerList(state.value, seenIds)),
    speakerOf({ refKey, rawSpeaker }: HeardSentence): string {
      const speaker = resolveViewerSentenceSpeaker(state.value, refKey, rawSpeaker)
      // Also one that is only known from a correction needs a name.
      if (rawSpeaker) seenIds.add(rawSpeaker)
      seenIds.add(speaker)
      return speaker
    },
    applyMessage(message: ShareSpeakerStateMessage): void {
      if (!isEnabled.value || (message.kind === 'override_snapshot' && !sync.accept(message.requestId)))
        return
      change(reduceShareSpeakerState(state.value, message))
      if (message.kind === 'snapshot') askAboutAllSentences()
    },
    /** The names that are known stay with the text. */
    stopAsking: sync.stop,
    reset(): void {
      forgetChanges()
      seenIds.clear()
    },
  }
}

export type ViewerSpeakers = ReturnType<typeof createViewerSpeakers>
