/** Says that nothing can be spoken yet, for as long as that is so. */
import { type Ref, watch } from 'vue'
import { usePersistentToast } from '@/kit'
import { t } from '@/locales'

const NOTICE_ID = 'tts-loading'
const SHOWN_AFTER_MS = 5000

export function useLateSpeechNotice(isOwed: Readonly<Ref<boolean>>): void {
  const toasts = usePersistentToast()
  watch(isOwed, (isNow, _before, onCleanup) => {
    if (!isNow) return
    const timer = setTimeout(() => toasts.show(NOTICE_ID, t('tts.stillLoading')), SHOWN_AFTER_MS)
    onCleanup(() => {
      clearTimeout(timer)
      toasts.close(NOTICE_ID)
    })
  })
}
