import { useEventListener } from '@vueuse/core'
import { staysOnPage } from '@/core/leaving'
import { isBrowser } from '@/core/platform'

/**
 * A browser asks before a reload or a closed tab takes something away. The desktop window would refuse to
 * close, without a word. `isNeeded` is reactive.
 */
export function askBeforeUnload(isNeeded: () => boolean): void {
  const isAsked = (): boolean => isBrowser() && isNeeded() && !staysOnPage()
  // Asked again when it happens: a sign-out ends the meeting and may load the page anew at once.
  useEventListener(
    () => (isAsked() ? window : null),
    'beforeunload',
    (event) => {
      if (!isAsked()) return
      event.preventDefault()
      // Chromium before 119 asks for this only.
      event.returnValue = true
    },
  )
}
