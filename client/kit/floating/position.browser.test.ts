/*
 * Checks placement with real layout: first `findPosition` on its own, for a fixed element, box and
 * area, then `FloatingBox` as it follows its element and as a notice gives way to a menu. Elements
 * are fixed at known coordinates, so that the expected numbers can be worked out by hand.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { h, ref } from 'vue'
import { painted, put, type Stage, still } from '../testing/stage'
import FloatingBox from './FloatingBox.vue'
import type { Placement } from './place'
import { findPosition } from './position'

const anchor = { left: 500, top: 300 }
const room = { width: 1000, height: 800, top: 36, isRtl: false }
const fixed = (left: number, top: number, width: number, height: number): string =>
  `position: fixed; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`
const find = (selector: string): HTMLElement => document.querySelector(selector)!

let stage: Stage
afterEach(() => {
  stage.clear()
  vi.restoreAllMocks()
})

// Where neither side has enough, the box below would end at 90 + 20 + 8 + 100 = 218, 34 past the
// limit of 184, and above it would start at -18, 70 short of 52. Below wins, and the box is moved
// up over its element to 184 - 100 = 84.
it.each<[string, Placement, Partial<typeof anchor>, Partial<typeof room>, [number, number]]>([
  ['below, in the middle', 'bottom', {}, {}, [450, 328]],
  ['below, from its start', 'bottom-start', {}, {}, [500, 328]],
  ['below, from its start in a script from right to left', 'bottom-start', {}, { isRtl: true }, [400, 328]],
  ['above, to its end', 'top-end', {}, {}, [400, 192]],
  ['beside it', 'right', {}, {}, [608, 260]],
  ['beside it, from its top', 'left-start', {}, {}, [292, 300]],
  ['above, where there is no room below', 'bottom', { top: 700 }, {}, [450, 592]],
  ['on the roomier side, where neither has enough', 'bottom', { top: 90 }, { height: 200 }, [450, 84]],
  ['clear of the edges', 'bottom', { left: 950 }, {}, [784, 328]],
  ['clear of the title bar', 'right-end', { top: 40 }, {}, [608, 52]],
  ['at the start, where it is too large', 'bottom', {}, { width: 180 }, [16, 328]],
])('%s', async (_where, placement, changes, size, [left, top]) => {
  const at = { ...anchor, ...changes }
  const { width, height, top: y, isRtl } = { ...room, ...size }
  // The direction is set on the element alone, since `findPosition` reads it there and not from
  // the box.
  stage = put(() => [
    h('div', { id: 'anchor', dir: isRtl ? 'rtl' : 'ltr', style: fixed(at.left, at.top, 100, 20) }),
    h('div', { id: 'box', style: fixed(0, 0, 200, 100) }),
  ])
  // The area starts under the title bar, so its height loses the same 36 and its lower edge stays
  // at 800.
  const area = { x: 0, y, width, height: height - y }
  const found = await findPosition(find('#anchor'), find('#box'), { placement, gap: 8, margin: 16 }, area)
  expect(found).toEqual({ left, top })
})

it('reads no layout while nothing moves, and follows its element when that does', async () => {
  const element = ref<HTMLElement>()
  // On the first drawing `element.value` is still empty; the box gets its anchor once the ref is
  // filled.
  stage = put(() => [
    h('div', { ref: element, style: fixed(500, 300, 100, 20) }),
    h(FloatingBox, { open: true, anchor: element.value }, () => 'text'),
  ])
  await still()
  // Spied on only after the box has been placed, so that the reads of the placement itself don't
  // count.
  const reads = vi.spyOn(element.value!, 'getBoundingClientRect')
  for (let round = 0; round < 5; round += 1) await painted()
  expect(reads).not.toHaveBeenCalled()
  element.value!.style.top = '400px'
  // The move is noticed by observers some time later, hence the polling. The box follows to 400 +
  // 20 + 8 = 428.
  await expect.poll(() => find('.floating-box').getBoundingClientRect().top).toBe(428)
})

it('a notice makes way for a menu that opens over it, and for none beside it', async () => {
  const places = { here: ref<HTMLElement>(), beside: ref<HTMLElement>() }
  const menuAt = ref<keyof typeof places>()
  // Without the browser's own margins on the paragraph, the content is exactly 100 px high.
  const content = () => h('p', { style: 'width: 200px; height: 100px; margin: 0' })
  stage = put(() => [
    h('div', { ref: places.here, style: fixed(500, 40, 100, 20) }),
    h('div', { ref: places.beside, style: fixed(800, 40, 100, 20) }),
    h(FloatingBox, { open: true, anchor: places.here.value, isNotice: true, id: 'notice' }, content),
    h(FloatingBox, { open: Boolean(menuAt.value), anchor: places[menuAt.value ?? 'here'].value }, content),
  ])
  const tops: number[] = []
  // The menu closes after each place, which also shows that the notice comes back to where it was.
  for (const at of ['beside', undefined, 'here', undefined] as const) {
    menuAt.value = at
    await still()
    tops.push(find('#notice').getBoundingClientRect().top)
  }
  // The notice stands at 40 + 20 + 8 = 68. A menu beside it starts at 750, clear of the notice's
  // end at 650. One on the same element covers 68 to 168, and the notice moves to 176, below it.
  expect(tops).toEqual([68, 68, 176, 68])
})
