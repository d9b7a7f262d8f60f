/*
 * Drives the shared taskNotifications queue against real toasts and reads their text from the DOM.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { taskNotifications } from './noticeToast'

// The queue belongs to the module, so it is reset here lest one test's notices reach the next.
afterEach(() => taskNotifications.sync('', null, 'idle'))

const onScreen = (): string[] =>
  [...document.querySelectorAll('.el-message')].map((toast) => toast.textContent?.trim() ?? '')

it('shows the next notice when the last has left the page, by time or by the close button', async () => {
  const info = { type: 'info' } as const
  taskNotifications.notify({ ...info, key: 'a', message: 'First <b>', duration: 100 })
  taskNotifications.notify({ ...info, key: 'b', message: 'Second', duration: 0, showClose: true })
  taskNotifications.notify({ ...info, key: 'c', message: 'Third', duration: 0 })
  // The tag is expected as literal text, which shows that a message is not rendered as HTML.
  await vi.waitFor(() => expect(onScreen()).toEqual(['First <b>']))
  await vi.waitFor(() => expect(onScreen()).toEqual(['Second']), 3000)
  document.querySelector<HTMLElement>('.el-message__closeBtn')?.click()
  await vi.waitFor(() => expect(onScreen()).toEqual(['Third']), 3000)
  taskNotifications.sync('', null, 'stopping')
  await vi.waitFor(() => expect(onScreen()).toEqual([]), 3000)
})
