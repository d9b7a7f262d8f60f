/*
 * Mounts the banner host beside a page, an open floating menu and an open bottom dialog in a real
 * browser, and measures which of them end above the banner's top edge. Both cases share one layout
 * and differ in the route, which decides whether the dialog has to clear the banner too. A click
 * on the banner's button must then give the full height back.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { RouteName } from '@/core/routes'
import { BaseDialog } from '@/kit'
import { FloatingBox } from '@/kit/floating'
import { put, type Stage, still } from '@/kit/testing/stage'
import OpenAppBannerHost from './OpenAppBannerHost.vue'

let stage: Stage

afterEach(async () => {
  stage.clear()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  await page.viewport(1200, 800)
})

const boxOf = (selector: string): DOMRect => document.querySelector(selector)!.getBoundingClientRect()

it.each([
  ['a page and its menus, under the dialogs', '/global', false],
  ['a presentation, its menus and its dialogs', '/global/speech-share/AAAAAAAAAAAA', true],
])('leaves its room to %s', async (_what, path, isAboveDialogs) => {
  vi.stubEnv('VITE_APP_HANDOFF_ORIGIN', 'https://open.test')
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('iPhone')
  await page.viewport(390, 664)
  const component = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/:region', component },
      { path: '/:region/speech-share/:shareCode', name: RouteName.SPEECH_SHARE_VIEWER, component },
    ],
  })
  await router.push(path)
  // Empty during the first render. Once the page element fills it, the render function that reads
  // it runs again and hands the box its anchor.
  const anchor = ref<HTMLElement>()
  stage = put(
    () =>
      h('div', { id: 'app', style: 'height: 100vh' }, [
        h('div', { ref: anchor, class: 'page', style: 'height: 100%' }),
        h(FloatingBox, { open: true, anchor: anchor.value }, () => h('p', { class: 'menu' }, 'Menu')),
        h(BaseDialog, { modelValue: true, mobilePosition: 'bottom' }, () =>
          h('button', { class: 'answer' }, 'Open'),
        ),
        h(OpenAppBannerHost),
      ]),
    [router],
  )
  await vi.waitFor(() => expect(boxOf('.open-app-banner').height).toBeGreaterThan(0))
  await still()
  const { top } = boxOf('.open-app-banner')
  // Touching counts as clear: a bottom edge equal to the banner's top passes.
  const isClear = (selector: string): boolean => boxOf(selector).bottom <= top
  expect(['.page', '.menu', '.answer'].map(isClear)).toEqual([true, true, isAboveDialogs])

  document.querySelector<HTMLElement>('.open-app-banner button')!.click()
  await still()
  // 664 is the viewport height set above, so page and dialog reach the lower edge again.
  expect([boxOf('.page').bottom, boxOf('.answer').bottom]).toEqual([664, 664])
})
