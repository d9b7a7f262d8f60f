/*
 * Turns pages in a real browser under the cover and reads the focused title to tell how many turns
 * got through.
 */
import { afterEach, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, nextTick, ref } from 'vue'
import { focused, put, type Stage } from '@/kit/testing/stage'
import PageTurnCover from './PageTurnCover.vue'

let stage: Stage
afterEach(() => stage.clear())

it('lets a double click turn one page, and leaves the focus on the title of the next', async () => {
  const page = ref(1)
  async function turn(): Promise<void> {
    page.value += 1
    await nextTick()
    document.querySelector('h1')!.focus()
  }
  stage = put(() =>
    h('main', { style: 'position: fixed; inset: 0' }, [
      h('h1', { tabindex: -1 }, `Page ${page.value}`),
      h('button', { onClick: turn }, 'Next'),
      h(PageTurnCover, { step: String(page.value) }),
    ]),
  )
  const next = document.querySelector('button')!
  await userEvent.dblClick(next)
  // Had both clicks reached the button, the page would be 3 by now.
  expect(focused()).toBe('Page 2')
  // Waits until nothing lies over the button any more.
  await userEvent.click(next)
  // The cover must let go again: a later, separate click turns the next page.
  expect(focused()).toBe('Page 3')
})
