/*
 * Walks through the page navigation in the narrow layout, with no column or panel to slide, and
 * reads the scroll offset after each step.
 */
import { expect, it, onTestFinished } from 'vitest'
import { effectScope, ref, shallowRef } from 'vue'
import { useSettingsPageNavigation } from './useSettingsPageNavigation'

it('finds the list page where it was left, and shows a page that is asked for elsewhere from its top', async () => {
  const scroller = document.createElement('div')
  const scope = effectScope()
  // The composable registers watchers and a window listener, which end with this scope.
  onTestFinished(() => scope.stop())
  const { navigate, startAt } = scope.run(() =>
    useSettingsPageNavigation({
      isOpen: ref(true),
      wide: ref(false),
      panel: shallowRef(null),
      column: shallowRef(null),
      content: shallowRef(scroller),
    }),
  )!
  scroller.scrollTop = 260
  await navigate('about')
  expect(scroller.scrollTop).toBe(0)
  await navigate(null, true)
  expect(scroller.scrollTop).toBe(260)
  startAt('usage')
  expect(scroller.scrollTop).toBe(0)
})
