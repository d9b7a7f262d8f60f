import { onScopeDispose, readonly, ref, watch } from 'vue'
import { isServiceLost } from '@/core/http'
import { t } from '@/locales'
import { noteOutageTold, toast } from '../toast'
import { watchLineWhileWaiting } from '../watchLine'

const SIGN_OF_WAITING_AFTER_MS = 300

/**
 * The dialog and the page that were asked for last and whose script is on its way. A sign-in may be asked for together
 * with the page that it stands on, so neither takes back the other.
 */
type Kind = 'dialog' | 'page'
const pending = new Map<Kind, () => void>()

const isSlow = ref(false)
export const isOpeningSlow = readonly(isSlow)

let stopWaiting: (() => void) | undefined

function startWaiting(): void {
  const stopWatchingLine = watchLineWhileWaiting()
  const timer = setTimeout(() => (isSlow.value = true), SIGN_OF_WAITING_AFTER_MS)
  stopWaiting = () => {
    clearTimeout(timer)
    stopWatchingLine()
    isSlow.value = false
    stopWaiting = undefined
  }
}

/** Whatever was asked for won't open any more. Answers whether there was anything. */
export function takeBackOpening(): boolean {
  const taken = [...pending.values()]
  pending.clear()
  stopWaiting?.()
  for (const takeBack of taken) takeBack()
  return taken.length > 0
}

/** Answers what to call once it is there. After `takeBack` it must not open by itself. */
export function beginOpening(kind: Kind, takeBack: () => void): () => void {
  const former = pending.get(kind)
  const own = (): void => takeBack()
  pending.set(kind, own)
  former?.()
  if (!stopWaiting) startWaiting()
  return () => {
    if (pending.get(kind) !== own) return
    pending.delete(kind)
    if (pending.size === 0) stopWaiting?.()
  }
}

export function failOpening(): void {
  if (!takeBackOpening()) return
  noteOutageTold()
  toast.error(t('utils.request.networkError'))
}

watch([isSlow, isServiceLost], ([isWaiting, isLost]) => {
  if (isWaiting && isLost) failOpening()
})

/** For what stands in for a dialog until that can be drawn. */
export function useOpening(isWanted: () => boolean, takeBack: () => void): void {
  let end: (() => void) | undefined
  watch(
    isWanted,
    (isNow) => {
      end?.()
      end = isNow ? beginOpening('dialog', takeBack) : undefined
    },
    { immediate: true },
  )
  onScopeDispose(() => end?.())
}

/** For a page. Answers false when somebody has changed their mind, or asked for another, before it was there. */
export async function waitToOpen(loading: Promise<unknown>): Promise<boolean> {
  let end: (() => void) | undefined
  const takenBack = new Promise<false>((resolve) => (end = beginOpening('page', () => resolve(false))))
  try {
    return await Promise.race([loading.then(() => true), takenBack])
  } finally {
    end?.()
  }
}
