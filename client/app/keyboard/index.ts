import type { Router } from 'vue-router'
import { dropRepeat } from '@/kit'
import { keepFocusOnPage } from './pageFocus'
import { focusWhatIsPressed } from './pressedFocus'

/** What every page does for those who work without a pointer. */
export function installKeyboard(router: Router): void {
  keepFocusOnPage(router)
  focusWhatIsPressed()
  window.addEventListener('keydown', dropRepeat, { capture: true })
}
