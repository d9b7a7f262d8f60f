/**
 * Whether a panel keeps its newest text in view. The reader ends it by scrolling back, and takes it up
 * again at the end of the text or with the return button.
 */
import { readonly, ref, watch } from 'vue'
import { prefersReducedMotion } from '@/kit'
import { isIosApp, isUiForeground } from '@/core/platform'

/** The viewport of one pane. */
export interface FollowedPane {
  readonly element: HTMLElement | null
  userScrolling(): boolean
  stopUserScroll(): void
  noteScrollRequest(behavior: ScrollBehavior, target?: number, after?: boolean): void
}

const BOTTOM_PX = 2

const distanceToBottom = ({ element }: FollowedPane): number =>
  element ? element.scrollHeight - element.clientHeight - element.scrollTop : 0

export function useFollowing(panes: () => readonly FollowedPane[]) {
  const isFollowing = ref(true)
  /** Some pane in view isn't at its bottom. */
  const isAway = ref(false)
  let frame = 0

  /** Text that shrinks may bring its end into view. That is no reason to pull the reader along again. */
  function updateAway(mayFollow: boolean): void {
    if (!isUiForeground.value) return
    isAway.value = panes().some((pane) => distanceToBottom(pane) > BOTTOM_PX)
    if (!isAway.value && mayFollow) isFollowing.value = true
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

  watch(isFollowing, (isOn) => {
    if (isOn) isAway.value = false
  })

  return {
    isFollowing: readonly(isFollowing),
    isAway: readonly(isAway),

    onScroll: (): void => updateAway(true),

    onUserScrollAway(): void {
      isFollowing.value = false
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

    follow(): void {
      isFollowing.value = true
    },

    returnToNewest(): void {
      for (const pane of panes()) pane.stopUserScroll()
      isFollowing.value = true
      for (const pane of panes()) glide(pane)
      // The button goes, and the keyboard must stay in the text.
      panes()[0]?.element?.focus({ preventScroll: true })
    },
  }
}
