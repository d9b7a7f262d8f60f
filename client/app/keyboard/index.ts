import type { Router } from 'vue-router'
import { dropRepeat } from '@/kit'
import { keepFocusOnPage } from './pageFocus'

/** What every page does for those who work without a pointer. */
export function installKeyboard(router: Router): void {
  keepFocusOnPage(router)
  window.addEventListener('keydown', dropRepeat, { capture: true })
}
