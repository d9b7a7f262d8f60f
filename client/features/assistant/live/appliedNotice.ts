/*
 * Shows a notice for a fixed time and keeps the moment until which it should rest. `show` doesn't
 * check that moment itself, so callers ask `cooldownMs` first.
 */
import { ref } from 'vue'
import type { KeywordAppliedEvent } from '@shared/service/assistant'

export const APPLIED_NOTICE_MS = 5000
const LEAST_COOLDOWN_MS = 30_000

type ServiceTimes = Pick<KeywordAppliedEvent, 'serverNow' | 'nextAppliedAt'>

/** "Keyword applied": shown briefly, and not again for a while. */
export function createAppliedNotice() {
  const isShown = ref(false)
  let cooldownEnd = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function coolDown({ serverNow, nextAppliedAt }: ServiceTimes, leastMs = 0): void {
    // The difference of two service times is independent of the local clock. The end only moves
    // later: a shorter wait never cuts a longer one.
    cooldownEnd = Math.max(cooldownEnd, Date.now() + Math.max(leastMs, nextAppliedAt - serverNow))
  }

  function hide(): void {
    clearTimeout(timer)
    isShown.value = false
  }

  function show(event: ServiceTimes): void {
    coolDown(event, LEAST_COOLDOWN_MS)
    isShown.value = true
    timer = setTimeout(hide, APPLIED_NOTICE_MS)
  }

  function reset(): void {
    hide()
    cooldownEnd = 0
  }

  return { isShown, show, hide, reset, coolDown, cooldownMs: () => Math.max(0, cooldownEnd - Date.now()) }
}
