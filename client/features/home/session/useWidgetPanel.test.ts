/*
 * Mounts `useUsageWidget` with a real router and real stores, and signs the user in only after the
 * address has asked for the usage.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { createStores, settle } from '../testing/screen'
import { useUsageWidget } from './useWidgetPanel'

it('leads from the widget to the usage once the user is signed in, and only this once', async () => {
  const component = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ name: RouteName.HOME, path: '/:region', component }],
  })
  // Done before mounting, so that the immediate watcher already finds the query.
  await router.push('/global?widgetPanel=usage')
  const stores = createStores()
  const app = createApp({ ...component, setup: useUsageWidget })
  app.use(stores.pinia).use(router).mount(document.createElement('div'))
  onTestFinished(() => {
    app.unmount()
    stores.dispose()
  })
  await settle()
  // While nobody is signed in the wish has to stay in the address, or it would be lost before the
  // sign-in.
  expect(router.currentRoute.value.fullPath).toBe('/global?widgetPanel=usage')

  const token = tokenOf({ id: 7, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: '7', region: 'global' })
  await vi.waitFor(() =>
    expect(useUiStore()).toMatchObject({ showUserProfileModal: true, shouldOpenUsagePanel: true }),
  )
  // With the parameter gone, a reload has nothing left to open.
  expect(router.currentRoute.value.fullPath).toBe('/global')
})
