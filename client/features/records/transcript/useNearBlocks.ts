/**
 * Which blocks of a long list are near the view. What only helps who looks at a text, or edits it, is drawn
 * there alone. A block that holds the focus or an end of the selection keeps what it has, and so do those
 * beside it, which the Tab key goes to.
 */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { type InjectionKey, type Ref, shallowReactive } from 'vue'
import { blocksBetween } from './blocks'

type ElementRef = Readonly<Ref<HTMLElement | null>>

const MARGIN_PX = 300

function blockOf(node: Node | null | undefined): number {
  const element = node instanceof Element ? node : node?.parentElement
  return Number(element?.closest<HTMLElement>('[data-block]')?.dataset.block)
}

export function useNearBlocks(view: ElementRef, list: ElementRef) {
  /** By number. The first one is there before anything can be measured. */
  const near = shallowReactive(new Set([0]))

  // An IntersectionObserver would measure every block of the list again with each key press.
  function look(): void {
    const { top, bottom, height } = view.value!.getBoundingClientRect()
    // While the view is hidden, all blocks seem to lie in one place.
    if (height === 0) return
    const inView = new Set(blocksBetween(list.value!, top - MARGIN_PX, bottom + MARGIN_PX).map(blockOf))
    const selection = document.getSelection()
    const used = [document.activeElement, selection?.anchorNode, selection?.focusNode].map(blockOf)
    for (const block of inView) near.add(block)
    for (const block of near) {
      const isInUse = used.some((one) => Math.abs(one - block) <= 1)
      if (!inView.has(block) && !isInUse) near.delete(block)
    }
  }
  useEventListener(view, 'scroll', look, { passive: true })
  useResizeObserver([view, list], look)

  return { near, look }
}

export const NEAR_BLOCKS: InjectionKey<ReturnType<typeof useNearBlocks>['near']> = Symbol('nearBlocks')
