/**
 * Whether a panel keeps its newest text in view. The reader ends it by scrolling back, and takes it up
 * again at the end of the text or with the return button. Marked words and an open list of speakers only
 * hold the text for as long as they are there.
 */
import { computed, type InjectionKey, provide, readonly, ref, shallowReactive, watch } from 'vue'
import { prefersReducedMotion } from '@/kit'
import { isIosApp, isUiForeground } from '@/core/platform'

/** The viewport of one pane. */
export interface FollowedPane {
  readonly element: HTMLElement | null
  userScrolling(): boolean
  stopUserScroll(): void
  noteScrollRequest(behavior: ScrollBehavior, target?: number, after?: boolean): void
}

/** Keeps live text from carrying off what somebody works on, until the same reason lets go. */
export const HOLD_TEXT: InjectionKey<(reason: string, isHeld: boolean) => void> = Symbol('holdText')

const BOTTOM_PX = 2

export type Following = ReturnType<typeof useFollowing>

const distanceToBottom = ({ element }: FollowedPane): number =>
  element ? element.scrollHeight - element.clientHeight - element.scrollTop : 0

/** A pane that is at most `bottomPx` away from its end counts as at its end. */
export function useFollowing(panes: () => readonly FollowedPane[], bottomPx = BOTTOM_PX) {
  const wantsNewest = ref(true)
  const holds = shallowReactive(new Set<string>())
  const isFollowing = computed(() => wantsNewest.value && holds.size === 0)
  /** Some pane in view isn't at its bottom. */
  const isAway = ref(false)
  let frame = 0

  const isAnyAway = (): boolean => panes().some((pane) => distanceToBottom(pane) > bottomPx)

  /** Text that shrinks may bring its end into view. That is no reason to pull the reader along again. */
  function updateAway(mayFollow: boolean): void {
    if (!isUiForeground.value) return
    isAway.value = isAnyAway()
    if (!isAway.value && mayFollow) wantsNewest.value = true
  }

  function glide(pane: FollowedPane): void {
    const { element } = pane
    if (!element) return
    // From far away a glide would only be a blur.
    const isNear = distanceToBottom(pane) <= element.clientHeight
    const behavior = isNear && !isIosApp() && !prefersReducedMotion() ? 'smooth' : 'auto'
    const top = element.scrollHeight
    pane.noteScrollRequest(behavior, top)
    element.scrollTo({ top, behavior })
    pane.noteScrollRequest(behavior, top, true)
  }

  function follow(): void {
    holds.clear()
    wantsNewest.value = true
  }

  function hold(reason: string, isHeld: boolean): void {
    if (isHeld) holds.add(reason)
    else holds.delete(reason)
  }
  provide(HOLD_TEXT, hold)

  watch(isFollowing, (isOn) => {
    if (isOn) isAway.value = false
  })

  return {
    isFollowing,
    isAway: readonly(isAway),

    onScroll: (): void => updateAway(true),

    hold,

    onUserScrollAway(): void {
      if (!isAnyAway()) return
      wantsNewest.value = false
      updateAway(false)
    },

    /** Once a frame, however much has changed. */
    onContentChange(): void {
      if (isFollowing.value || frame) return
      frame = requestAnimationFrame(() => {
        frame = 0
        updateAway(false)
      })
    },

    follow,

    returnToNewest(): void {
      for (const pane of panes()) pane.stopUserScroll()
      follow()
      for (const pane of panes()) glide(pane)
      // The button goes, and the keyboard must stay in the text.
      panes()[0]?.element?.focus({ preventScroll: true })
    },
  }
}
