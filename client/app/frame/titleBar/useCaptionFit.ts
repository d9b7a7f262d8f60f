/*
 * Keeps a read-only ref that tells whether at least 12 px stay free on both sides of a bar's
 * caption. One `ResizeObserver`, alive from mount to unmount, measures again when the bar, the
 * caption or a side group changes its size.
 */
import { onBeforeUnmount, onMounted, readonly, ref, type Ref } from 'vue'

const LEAST_GAP_PX = 12

/** Whether the centred caption has room between the groups of controls at its sides. */
export function useCaptionFit(bar: Readonly<Ref<HTMLElement | null>>): Readonly<Ref<boolean>> {
  const fits = ref(true)
  let sizes: ResizeObserver | undefined
  onMounted(() => {
    const caption = bar.value!.querySelector('[data-caption]')!
    const [start, end] = bar.value!.querySelectorAll('[data-caption-side]')
    const measure = (): void => {
      const { left, right } = caption.getBoundingClientRect()
      const before = left - start!.getBoundingClientRect().right
      const after = end!.getBoundingClientRect().left - right
      // The narrower side decides: gaps of 30 and 11 px mean no fit.
      fits.value = Math.min(before, after) >= LEAST_GAP_PX
    }
    sizes = new ResizeObserver(measure)
    // Observing also brings a first measurement, so `measure` isn't called here.
    for (const element of [bar.value!, caption, start!, end!]) sizes.observe(element)
  })
  onBeforeUnmount(() => sizes?.disconnect())
  return readonly(fits)
}
