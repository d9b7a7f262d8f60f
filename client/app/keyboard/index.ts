import type { Router } from 'vue-router'
import { keepFocusOnPage } from './pageFocus'
import { dropSecondEnter } from './secondEnter'

/** What every page does for those who work without a pointer. */
export function installKeyboard(router: Router): void {
  keepFocusOnPage(router)
  dropSecondEnter()
}
