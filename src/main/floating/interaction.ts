import { type BrowserWindow, screen } from 'electron'
import { MAC_PIP_INTERACTION_CHANGED_CHANNEL } from '@shared/macPipShared'
import { tellPage } from '../window/shellWindows'
import { containsPoint } from './bounds'

const POLL_INTERVAL_MS = 80

/** Tells the page whether the user is at the window. Over the parts that drag it, the page sees no pointer. */
export function reportInteraction(window: BrowserWindow): void {
  let wasActive = false

  function report(active: boolean): void {
    wasActive = active
    tellPage(window, MAC_PIP_INTERACTION_CHANGED_CHANNEL, { active })
  }
  function poll(): void {
    if (window.isDestroyed()) return
    const isActive = window.isFocused() || containsPoint(window.getBounds(), screen.getCursorScreenPoint())
    if (isActive !== wasActive) report(isActive)
  }

  const timer = setInterval(poll, POLL_INTERVAL_MS)
  window.on('focus', () => report(true))
  window.on('blur', poll)
  window.on('closed', () => clearInterval(timer))
  poll()
}
