/** What one player tells the user, each incident once. */
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import type { TtsSynthesizeResult } from '@/realtime/speech'
import { TtsProviderFallbackNoticeRegistry } from './fallbackNotices'

const UNAVAILABLE = { shownMs: 3000, quietMs: 5000 }
const CLONE_REVOKED = { shownMs: 2500, quietMs: 2500 }
const FALLBACK_SHOWN_MS = 2500

const fallbacks = new TtsProviderFallbackNoticeRegistry()

const show = (key: MessageKey, duration: number): void =>
  void toast.warning({ message: t(key), duration, showClose: false })

function guarded(key: MessageKey, { shownMs, quietMs }: typeof UNAVAILABLE): () => void {
  let shownAt = Number.NEGATIVE_INFINITY
  return () => {
    if (Date.now() - shownAt < quietMs) return
    shownAt = Date.now()
    show(key, shownMs)
  }
}

/** A listener of a presentation has no voice to choose, and reads a shorter text. */
export function createPlayerNotices(canChooseVoice: boolean) {
  const owner = {}
  return {
    showUnavailable: guarded(
      canChooseVoice ? 'tts.playbackTemporarilyUnavailable' : 'speechShare.viewerPlaybackUnavailable',
      UNAVAILABLE,
    ),
    showCloneRevoked: guarded('voiceClone.playbackFailedFallbackToast', CLONE_REVOKED),
    /** An answer that says nothing of a fallback ends the incident. */
    noteFallback({
      fallbackApplied,
      fallbackActive,
      fallbackReason,
      requestedProvider,
    }: TtsSynthesizeResult) {
      if (fallbackApplied === undefined) return fallbacks.release(owner)
      const info = { applied: fallbackApplied, active: fallbackActive, reason: fallbackReason }
      if (!fallbacks.update(owner, { ...info, requestedProvider })) return
      show('tts.providerFallbackApplied', FALLBACK_SHOWN_MS)
    },
    releaseFallback: (): void => fallbacks.release(owner),
  }
}

export type PlayerNotices = ReturnType<typeof createPlayerNotices>
