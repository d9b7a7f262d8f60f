/*
 * Plays an iOS shell that leaves the Duo controls to the web, mounts the rail beside a page and
 * checks its place, its clicks and its layer. The page announces its actions and its covered state
 * through composables, not through props of the rail. Shell and version are replaced before each
 * test and put back after it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { versionPort } from '@/core/platform'
import { useDuoControls, useOverlayCounter } from '@/kit'
import { painted, put, type Stage } from '@/kit/testing/stage'
import DuoSidebar from './DuoSidebar.vue'

/**
 * Kept before any replacement: the fake version builds on it, and the clean-up restores it.
 */
const plain = versionPort.running
let stage: Stage

beforeEach(() => {
  const shell = {
    addListener: async () => ({ remove: () => {} }),
    syncDuoControls: async () => ({ active: true, centerOffset: 42 }),
  }
  window.Capacitor = {
    isNativePlatform: () => true,
    getPlatform: () => 'ios',
    Plugins: { RovaraDir: shell },
  }
  versionPort.running = () => ({
    ...plain(),
    platform: 'ios',
    nativeCapabilities: { ios_duo_web_controls: true },
  })
})
afterEach(() => {
  stage.clear()
  delete window.Capacitor
  versionPort.running = plain
})

it('stands beside the page, and still under whatever covers it', async () => {
  const onAction = vi.fn()
  const isCovered = ref(false)
  const Page = defineComponent(() => {
    useOverlayCounter(isCovered)
    const actions = [
      { id: 'start', title: 'Start' },
      { id: 'ai', title: 'Assistant', enabled: false },
    ]
    useDuoControls(actions, onAction)
    return () => h('div', { style: 'position: fixed; inset: 0', id: 'page' })
  })
  stage = put(() => [h(DuoSidebar), h(Page)])
  await vi.waitFor(() => expect(document.querySelector('[data-duo-action]')).not.toBeNull())

  const rail = document.querySelector<HTMLElement>('aside[aria-label=Duo]')!
  const right = document.querySelector('#page')!.getBoundingClientRect().right
  const { left, width, height } = rail.getBoundingClientRect()
  // A fixed element with `inset: 0` normally fills the window. Here it ends at 1116, where the
  // rail begins, and 1116 + 84 gives the rail's right edge, 1200.
  expect([right, left, width, height]).toEqual([1116, 1116, 84, 800])

  const start = rail.querySelector<HTMLButtonElement>('[data-duo-action=start]')!
  start.click()
  rail.querySelector<HTMLButtonElement>('[data-duo-action=ai]')!.click()
  // The assistant's action is disabled, so its click reaches nobody.
  expect(onAction.mock.calls).toEqual([['start']])

  isCovered.value = true
  await painted()
  // Under an overlay the rail must also be inert, or it could still be focused by keyboard.
  expect([rail.inert, getComputedStyle(rail).zIndex]).toEqual([true, '0'])
})
