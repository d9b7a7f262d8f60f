/** Says that speech is paused, and offers to go on. A headset's button pauses all players, so they share it. */
import { type Ref, watch } from 'vue'
import { usePersistentToast } from '@/kit'
import { t } from '@/locales'

const NOTICE_ID = 'tts-paused'
/** A change of device may pause a clip too, but only for a moment. */
const SHOWN_AFTER_MS = 500

const pausedPlayers = new Set<() => void>()

function update(): void {
  const toasts = usePersistentToast()
  if (pausedPlayers.size === 0) return toasts.close(NOTICE_ID)
  const message = t('common.labelled', { label: t('ttsConfig.title'), value: t('tts.paused') })
  toasts.show(NOTICE_ID, message, t('tts.resume'), () => pausedPlayers.forEach((resume) => resume()))
}

export function usePausedNotice(isPaused: Readonly<Ref<boolean>>, resume: () => void): void {
  watch(
    isPaused,
    (isNow, _before, onCleanup) => {
      if (!isNow) return
      const timer = setTimeout(() => {
        pausedPlayers.add(resume)
        update()
      }, SHOWN_AFTER_MS)
      onCleanup(() => {
        clearTimeout(timer)
        if (pausedPlayers.delete(resume)) update()
      })
    },
    { flush: 'sync' },
  )
}
