/**
 * What happens when a page opens a window. Links leave for the system's browser. The client opens its
 * sign-in pages as pop-ups: they become plain windows without the bridge. Nothing else is opened.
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

export function ruleNewWindows(window: BrowserWindow, stage: Pick<RuntimeStage, 'isAppOrigin'>): void {
  const page = window.webContents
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
    if (opening === 'browser') {
      // The opener has logged the failure, and the page waits for no answer.
      openExternally(details.url).catch(() => undefined)
    }
    return { action: 'deny' }
  }
  page.setWindowOpenHandler((details) => answer(details, stage.isAppOrigin(page.getURL())))
  page.on('did-create-window', (child) =>
    child.webContents.setWindowOpenHandler((details) => answer(details, false)),
  )
}
