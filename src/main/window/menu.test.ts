/*
 * Checks the menus by what reaches Electron's `Menu`, which is replaced by a fake. The fake hands
 * back the template it was built from, so the tests can read roles, labels and enabled flags
 * straight from the recorded calls. Both mocks are shared by all tests and cleared after each one.
 */
import { EventEmitter } from 'node:events'
import type { MenuItemConstructorOptions } from 'electron'
import { afterEach, expect, it, vi } from 'vitest'

type Items = MenuItemConstructorOptions[]

/**
 * `vi.mock` is lifted above the imports, so what its factory uses has to be hoisted as well.
 */
const { setApplicationMenu, popUp } = vi.hoisted(() => ({
  setApplicationMenu: vi.fn<(menu: { items: Items } | null) => void>(),
  popUp: vi.fn<(items: Items) => void>(),
}))
vi.mock('electron', () => ({
  app: { getLocale: () => 'de' },
  Menu: { setApplicationMenu, buildFromTemplate: (items: Items) => ({ items, popup: () => popUp(items) }) },
}))

afterEach(() => {
  vi.unstubAllEnvs()
  vi.clearAllMocks()
})

/** The menus that were set, each as its roles. */
async function menusOn(system: NodeJS.Platform, isDevelopment: boolean) {
  vi.stubEnv('ROVUZE_PLATFORM', system)
  // A module that is already loaded would keep what it worked out for the previous platform; after
  // the reset, the import below evaluates it again under the stubbed one.
  vi.resetModules()
  setApplicationMenu.mockClear()
  const { installReleaseMenu } = await import('./menu')
  installReleaseMenu(isDevelopment)
  // A menu set to null stays null in the result. So `[null]` means that the menu was removed, and
  // `[]` that nothing was set and Electron's own remains.
  return setApplicationMenu.mock.calls.map(([menu]) => menu && menu.items.map(({ role }) => role))
}

it('takes Reload and the developer tools from a release, but not the shortcuts that macOS needs', async () => {
  const [mac] = await menusOn('darwin', false)
  expect(mac).toEqual(expect.arrayContaining(['appMenu', 'editMenu']))
  expect(mac!.filter((role) => /view|reload|devtools/i.test(role ?? ''))).toEqual([])
  expect(await menusOn('win32', false)).toEqual([null])
  expect(await menusOn('darwin', true)).toEqual([])
})

it.each([
  ['a field', { isEditable: true, selectionText: '' }, ['Einfügen', 'Alles auswählen']],
  ['selected text', { isEditable: false, selectionText: 'Hallo' }, ['Kopieren']],
  ['anything else', { isEditable: false, selectionText: '' }, []],
])('offers the clipboard under the right mouse button on %s', async (_, place, offered) => {
  const { offerTextMenu } = await import('./menu')
  const webContents = new EventEmitter()
  offerTextMenu({ webContents } as never)
  const hasSelection = place.selectionText !== ''
  // The field has no selection, so Cut and Copy are shown but disabled and drop out of the
  // comparison, as does the separator, which has no `enabled`. In the last case no menu pops up at
  // all, which gives an empty list too.
  const editFlags = { canCut: hasSelection, canCopy: hasSelection, canPaste: true, canSelectAll: true }
  webContents.emit('context-menu', {}, { ...place, editFlags })
  const items = popUp.mock.calls.flatMap(([shown]) => shown)
  expect(items.filter(({ enabled }) => enabled).map(({ label }) => label)).toEqual(offered)
})
