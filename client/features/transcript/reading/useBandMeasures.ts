/** How wide the band over spoken words is, and which way it runs. */
import { computed, type Ref, ref, watch } from 'vue'
import { useResizeObserver } from '@vueuse/core'

const UNMEASURED_WIDTH_PX = 240

function enclosingBlock(element: HTMLElement | null): HTMLElement | null {
  let block = element?.parentElement ?? null
  while (block && ['inline', 'contents'].includes(getComputedStyle(block).display))
    block = block.parentElement
  return block
}

/** `content` names whatever changes the piece's size without changing that of its block. */
export function useBandMeasures(
  piece: Readonly<Ref<HTMLElement | null>>,
  content: () => string,
  rtl: boolean,
) {
  const width = ref(UNMEASURED_WIDTH_PX)
  const isRtl = ref(rtl)
  const block = computed(() => enclosingBlock(piece.value))

  function measure(): void {
    if (!piece.value) return
    const { direction, fontSize } = getComputedStyle(piece.value)
    const drawn = [...piece.value.getClientRects()].reduce((sum, line) => sum + line.width, 0)
    const room = block.value?.clientWidth ?? drawn
    isRtl.value = direction === 'rtl'
    width.value = Math.min(0.68 * room, Math.max(8 * Number.parseFloat(fontSize), 0.42 * drawn))
  }

  watch([piece, content], measure, { flush: 'post' })
  useResizeObserver(block, measure)
  return { width, isRtl }
}
