/**
 * Where a page may lead people. Links leave for the system's browser, whether they ask for a window or not. The
 * client opens its sign-in pages as pop-ups: they become plain windows without the bridge. Nothing else is opened.
 */
import type { BrowserWindow, HandlerDetails, WindowOpenHandlerResponse } from 'electron'
import type { RuntimeStage } from '../stage/runtimeStage'
import { isLink, openExternally } from './addresses'

export type Opening = 'browser' | 'child' | 'refused'

const isPage = (address: string): boolean => /^https?:/i.test(address)

export function judgeOpening(
  { url, disposition, features }: Pick<HandlerDetails, 'url' | 'disposition' | 'features'>,
  isOpenedByClient: boolean,
): Opening {
  // A link that is clicked with Shift asks for a new window too, but says nothing about it.
  const isPopup = disposition === 'new-window' && features !== ''
  if (isOpenedByClient && isPopup && isPage(url)) return 'child'
  return isLink(url) ? 'browser' : 'refused'
}

// Whoever asked has logged the failure, and the page waits for no answer.
const openInBrowser = (address: string): void => void openExternally(address).catch(() => undefined)

export function ruleNewWindows(window: BrowserWindow, stage: Pick<RuntimeStage, 'isAppOrigin'>): void {
  const page = window.webContents
  // These windows have no way back, and the client leaves for an empty page only.
  page.on('will-navigate', (event) => {
    const { url } = event
    if (stage.isAppOrigin(url) || url === 'about:blank') return
    event.preventDefault()
    if (isLink(url)) openInBrowser(url)
  })
  const answer = (details: HandlerDetails, isOpenedByClient: boolean): WindowOpenHandlerResponse => {
    const opening = judgeOpening(details, isOpenedByClient)
    if (opening === 'child') {
      return {
        action: 'allow',
        // It closes with its opener, and an orphan would keep the application running.
        overrideBrowserWindowOptions: {
          parent: window,
          autoHideMenuBar: true,
          webPreferences: { preload: undefined },
        },
      }
    }
    if (opening === 'browser') openInBrowser(details.url)
    return { action: 'deny' }
  }
  page.setWindowOpenHandler((details) => answer(details, stage.isAppOrigin(page.getURL())))
  page.on('did-create-window', (child) =>
    child.webContents.setWindowOpenHandler((details) => answer(details, false)),
  )
}
