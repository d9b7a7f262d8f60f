import { expect, it } from 'vitest'
import { titleBarAwarePadding } from './poppers'

it('popovers keep clear of a title bar that comes after them', () => {
  // One padding object serves both checks, as `top` is a getter: 0 + 16 first, then 32 + 16.
  const padding = titleBarAwarePadding(16)
  expect(padding.top).toBe(16)
  document.documentElement.style.setProperty('--desktop-title-bar-height', '32px')
  expect(padding.top).toBe(48)
  document.documentElement.removeAttribute('style')
})
