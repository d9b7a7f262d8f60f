/**
 * Which blocks of a long list are near the view. What only helps who looks at a text, or edits it, is drawn
 * there alone. A block that holds the focus or an end of the selection keeps what it has, and so do those
 * beside it, which the Tab key goes to.
 */
import { type InjectionKey, onScopeDispose, type Ref, shallowReactive } from 'vue'

const MARGIN_PX = 300

function isInUse(block: Element): boolean {
  const selection = document.getSelection()
  const used = [document.activeElement, selection?.anchorNode, selection?.focusNode]
  const blocks = [block.previousElementSibling, block, block.nextElementSibling]
  return blocks.some((one) => used.some((node) => node && one?.contains(node)))
}

export function useNearBlocks(view: Readonly<Ref<HTMLElement | null>>) {
  const near = shallowReactive(new Set<Element>())
  const inView = new Set<Element>()
  let observer: IntersectionObserver | undefined

  function take(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) inView.add(target)
      else inView.delete(target)
    }
    for (const block of inView) near.add(block)
    for (const block of near) if (!inView.has(block) && !isInUse(block)) near.delete(block)
  }

  onScopeDispose(() => observer?.disconnect())

  return {
    near,
    watchBlock(block: Element): void {
      observer ??= new IntersectionObserver(take, { root: view.value, rootMargin: `${MARGIN_PX}px 0px` })
      observer.observe(block)
      // The observer answers only after the first frame.
      if (near.size === 0) near.add(block)
    },
    forgetBlock(block: Element): void {
      observer?.unobserve(block)
      inView.delete(block)
      near.delete(block)
    },
  }
}

export const NEAR_BLOCKS: InjectionKey<ReturnType<typeof useNearBlocks>> = Symbol('nearBlocks')
