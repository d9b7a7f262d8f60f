/*
 * Checks, with a router in memory and two fake loaders, when the host fetches a registered dialog
 * and that it keeps it afterwards. One dialog has no page limit, the other belongs to the home
 * page; a shared flag wants both at once.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import GlobalDialogHost from './GlobalDialogHost.vue'
import { addGlobalDialog } from './globalDialogs'

it('loads a dialog when it is first wanted on one of its pages, and keeps it for closing', async () => {
  const component = { render: () => null }
  const routes = [
    { path: '/', name: 'home', component },
    { path: '/elsewhere', name: 'elsewhere', component },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/elsewhere')
  const root = document.createElement('div')
  const app = createApp(GlobalDialogHost).use(router)
  app.mount(root)
  onTestFinished(() => app.unmount())

  const isWanted = ref(false)
  // The rendered text tells both that the dialog is mounted and what it sees of the flag.
  const loaderOf = (name: string) =>
    vi.fn(async () => ({ render: () => h('p', `${name} ${isWanted.value ? 'open' : 'closed'};`) }))
  const [anywhere, atHome] = [loaderOf('anywhere'), loaderOf('home')]
  addGlobalDialog({ name: 'anywhere', isWanted: () => isWanted.value, load: anywhere })
  addGlobalDialog({ name: 'home', isWanted: () => isWanted.value, load: atHome, pages: ['home'] })
  await nextTick()
  expect(anywhere).not.toHaveBeenCalled()

  isWanted.value = true
  await expect.poll(() => root.textContent).toBe('anywhere open;')
  // Wanted by now, but the route is still elsewhere, so this loader has to wait.
  expect(atHome).not.toHaveBeenCalled()
  await router.push('/')
  await expect.poll(() => root.textContent).toBe('anywhere open;home open;')
  // Empty text after this would mean that the host had unmounted the dialogs.
  isWanted.value = false
  await expect.poll(() => root.textContent).toBe('anywhere closed;home closed;')
})
