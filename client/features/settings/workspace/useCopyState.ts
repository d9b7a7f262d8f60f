/*
 * Writes a text to the clipboard and keeps two flags for the view, one while the write runs and
 * one for two seconds after it. The check taken from createLatest before the write tells a
 * finished copy whether a reset came in between.
 */
import { onScopeDispose, ref } from 'vue'
import { createLatest } from '@shared/util/latest'
import { writeClipboardText } from '@/kit'
import { toast } from '@/kit/toast'
import { t } from '@/locales'

const COPIED_MS = 2000

/** Copies a text and says so for a moment. After a reset, a copy that is still under way says nothing. */
export function useCopyState() {
  const isCopying = ref(false)
  const isCopied = ref(false)
  const copies = createLatest()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function copy(text: string): Promise<void> {
    if (!text || isCopying.value) return
    const isCurrent = copies.begin()
    isCopying.value = true
    try {
      await writeClipboardText(text)
      if (!isCurrent()) return
      isCopied.value = true
      // A second copy within two seconds gets its full time; the first timer would otherwise end
      // it early.
      clearTimeout(timer)
      timer = setTimeout(() => (isCopied.value = false), COPIED_MS)
    } catch (error) {
      console.warn('[UserSettings] the account was not copied:', error)
      if (isCurrent()) toast.error(t('utils.copy.copyFailed'))
    } finally {
      // After a reset the flag may already belong to a newer copy.
      if (isCurrent()) isCopying.value = false
    }
  }

  function reset(): void {
    copies.cancel()
    clearTimeout(timer)
    isCopying.value = isCopied.value = false
  }
  onScopeDispose(reset)

  return { isCopying, isCopied, copy, reset }
}
