import type { MenuItemConstructorOptions } from 'electron'
import { afterEach, expect, it, vi } from 'vitest'

const setApplicationMenu = vi.hoisted(() => vi.fn<(menu: MenuItemConstructorOptions[] | null) => void>())
vi.mock('electron', () => ({ Menu: { setApplicationMenu, buildFromTemplate: (items: unknown) => items } }))
afterEach(() => void vi.unstubAllEnvs())

/** The menus that were set, each as its roles. */
async function menusOn(system: NodeJS.Platform, isDevelopment: boolean) {
  vi.stubEnv('ROVUZE_PLATFORM', system)
  vi.resetModules()
  setApplicationMenu.mockClear()
  const { installReleaseMenu } = await import('./menu')
  installReleaseMenu(isDevelopment)
  return setApplicationMenu.mock.calls.map(([menu]) => menu && menu.map(({ role }) => role))
}

it('takes Reload and the developer tools from a release, but not the shortcuts that macOS needs', async () => {
  const [mac] = await menusOn('darwin', false)
  expect(mac).toEqual(expect.arrayContaining(['appMenu', 'editMenu']))
  expect(mac!.filter((role) => /view|reload|devtools/i.test(role ?? ''))).toEqual([])
  expect(await menusOn('win32', false)).toEqual([null])
  expect(await menusOn('darwin', true)).toEqual([])
})
