/*
 * Mounts the area in a frame 300 px high and checks that it stays scrolled to its end when its
 * text grows and when room is added below.
 */
import { expect, it, onTestFinished } from 'vitest'
import { createApp, h, ref } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import FollowingArea from './FollowingArea.vue'

it('keeps the last words in view above a notice', async () => {
  const height = ref(100)
  const frame = document.body.appendChild(document.createElement('div'))
  frame.style.cssText = 'display: flex; height: 300px'
  const app = createApp(() =>
    h(FollowingArea, { label: 'Text' }, () => h('p', { style: { height: `${height.value}px` } })),
  )
  app.mount(frame)
  onTestFinished(() => (app.unmount(), frame.remove()))
  const area = frame.querySelector<HTMLElement>('.call-area')!
  // Pixels of content below the visible part. 0 means that the end is in view.
  const hidden = (): number => area.scrollHeight - area.clientHeight - area.scrollTop

  height.value = 1000
  await expect.poll(() => area.scrollTop).toBeGreaterThan(0)
  expect(hidden()).toBe(0)
  // Adds 64 px under the text while the text itself stays as it is.
  area.querySelector<HTMLElement>('.call-area-content')!.style.paddingBottom = '64px'
  await expect.poll(hidden).toBe(0)
})
