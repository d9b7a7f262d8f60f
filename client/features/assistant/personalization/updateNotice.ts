import { ref } from 'vue'

const DEFAULT_DISPLAY_SECONDS = 5

export interface UpdateNoticeOptions {
  mayShow(): boolean
  displaySeconds(): number | undefined
}

/** Tells that the memory has grown, as soon as the assistant's button is free. */
export function createUpdateNotice({ mayShow, displaySeconds }: UpdateNoticeOptions) {
  /** Names a message under `personalization`. */
  const notice = ref<'' | 'memoryUpdated' | 'updated'>('')
  let isDue = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function hide(): void {
    clearTimeout(timer)
    notice.value = ''
  }

  function showIfDue(): void {
    hide()
    if (!isDue || !mayShow()) return
    isDue = false
    notice.value = Math.random() < 0.5 ? 'memoryUpdated' : 'updated'
    timer = setTimeout(showIfDue, (displaySeconds() ?? DEFAULT_DISPLAY_SECONDS) * 1000)
  }

  function announce(): void {
    isDue = true
    showIfDue()
  }

  /** The button was taken or given back. A notice that had to give way is shown again later. */
  function reconsider(): void {
    isDue ||= notice.value !== ''
    showIfDue()
  }

  function clear(): void {
    isDue = false
    hide()
  }

  return { notice, announce, reconsider, clear }
}
