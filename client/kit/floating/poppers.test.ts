import { expect, it } from 'vitest'
import { createFixedPopperOptions } from './poppers'

it('popovers keep clear of a title bar that comes after them', () => {
  const { modifiers } = createFixedPopperOptions({ flip: false })
  const tops = (): unknown[] => modifiers.map(({ options }) => options.padding.top)
  expect([modifiers[0]!.enabled, tops()]).toEqual([false, [16, 16]])
  document.documentElement.style.setProperty('--desktop-title-bar-height', '32px')
  expect(tops()).toEqual([48, 48])
  document.documentElement.removeAttribute('style')
})
