import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type Client, openClient } from './testing/testWindow'

let frame: HTMLIFrameElement
let here: Client
let there: Client

/** A second window with modules of its own, on the storage and the locks of this one. */
async function openOtherWindow(): Promise<Client> {
  frame = document.createElement('iframe')
  document.body.append(frame)
  const other = frame.contentWindow as Window & typeof globalThis
  // The test runner rewrites every `import()` into a call of its own, which a bare frame lacks.
  other.eval('globalThis.__vitest_browser_runner__ = { wrapDynamicImport: (load) => load() }')
  const module = new URL('./testing/testWindow.ts', import.meta.url).href
  return other.eval(`import(${JSON.stringify(module)}).then((client) => client.openClient())`)
}

beforeEach(async () => {
  localStorage.clear()
  here = await openClient()
  there = await openOtherWindow()
})
afterEach(() => frame.remove())

/** Storage events arrive in order, so a probe that comes back has all earlier events behind it. */
async function untilEventsHaveArrived(): Promise<void> {
  const other = frame.contentWindow as Window
  for (const [from, to] of [
    [window, other],
    [other, window],
    [window, other],
  ] as const) {
    const arrival = new Promise<void>((resolve) => {
      to.addEventListener('storage', ({ key }) => key === 'probe' && resolve())
    })
    from.localStorage.setItem('probe', crypto.randomUUID())
    await arrival
  }
}

/** Both windows come to show the same, and neither talks the other out of it. */
async function expectBoth(view: Partial<ReturnType<Client['see']>>): Promise<void> {
  await vi.waitFor(() => expect([here.see(), there.see()]).toMatchObject([view, view]))
  await untilEventsHaveArrived()
  expect([here.see(), there.see()]).toMatchObject([view, view])
}

it('sees the same account and workspace in two windows', async () => {
  await here.auth.googleLogin('7')
  await here.auth.getUserInfo()
  await here.workspace.fetchAccountContexts()
  await expectBoth({ user: 'user 7', method: 'google', workspace: null, workspaces: 2 })
  expect(there.auth.isAuthenticated).toBe(true)

  there.workspace.switchToEnterprise('org of 7')
  await expectBoth({ user: 'user 7', workspace: 'org of 7' })
  here.workspace.switchToPersonal()
  await expectBoth({ workspace: null })
  here.workspace.switchToEnterprise('org of 7')
  await expectBoth({ workspace: 'org of 7' })

  // Another user takes over in one window, without a sign-out that screens could notice.
  await there.auth.googleLogin('8')
  await expectBoth({ user: 'user 8', workspace: null, workspaces: 2 })

  await here.auth.logout('user_manual')
  await expectBoth({ user: null, method: 'google', workspace: null, workspaces: 0 })
  expect(there.auth.isAuthenticated).toBe(false)
})

it('keeps the workspace of a running task or call, and follows the other window when that has ended', async () => {
  await here.auth.googleLogin('7')
  await here.workspace.fetchAccountContexts()
  await expectBoth({ workspace: null, workspaces: 2 })

  here.isInMeeting.value = true
  there.workspace.switchToEnterprise('org of 7')
  await untilEventsHaveArrived()
  await here.workspace.fetchAccountContexts()
  await untilEventsHaveArrived()
  expect([here.see().workspace, there.see().workspace]).toEqual([null, 'org of 7'])

  here.isInMeeting.value = false
  await expectBoth({ workspace: 'org of 7' })
})
