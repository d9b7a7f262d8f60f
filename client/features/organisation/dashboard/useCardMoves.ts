/*
 * Animates the cards of a grid from their old places to their new ones. Each resize of the grid
 * compares its template areas with those of the last time, and only a changed arrangement starts
 * motions. Cards are matched by their position among the children, so their order has to stay the
 * same.
 */
import { useResizeObserver } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'
import { prefersReducedMotion } from '@/kit'

const MOVE = { duration: 320, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' }

/** From the layout, so that a motion under way doesn't count. */
const boxOf = (card: HTMLElement) => ({
  x: card.offsetLeft,
  y: card.offsetTop,
  width: card.offsetWidth,
  height: card.offsetHeight,
})

/** When the grid arranges its cards anew, each glides from where it was. */
export function useCardMoves(grid: Readonly<Ref<HTMLElement | null>>): void {
  let before: { arrangement: string; boxes: ReturnType<typeof boxOf>[] } | undefined
  let moves: Animation[] = []
  const stop = (): void => moves.forEach((move) => move.cancel())

  useResizeObserver(grid, () => {
    if (!grid.value) return
    const cards = [...grid.value.children] as HTMLElement[]
    const now = { arrangement: getComputedStyle(grid.value).gridTemplateAreas, boxes: cards.map(boxOf) }
    if (before && before.arrangement !== now.arrangement && !prefersReducedMotion()) {
      stop()
      moves = cards.flatMap((card, at) => {
        const [from, to] = [before?.boxes[at], now.boxes[at]!]
        // A card that is new or was hidden has no box to start from, and a width of 0 would divide
        // by zero.
        if (!from?.width || !from.height || !to.width || !to.height) return []
        // From x 0 and 200 wide to x 300 and 400 wide, it starts at -300 px and half the width.
        const there = `translate(${from.x - to.x}px, ${from.y - to.y}px) scale(${from.width / to.width}, ${from.height / to.height})`
        return card.animate({ transform: [there, 'none'], transformOrigin: ['0 0', '0 0'] }, MOVE)
      })
    }
    before = now
  })
  onScopeDispose(stop)
}
