/*
 * Pins which items the settings list offers and in what order, written as one string: spaces
 * between items, a bar between the two cards.
 */
import { expect, it } from 'vitest'
import { buildNavigationGroups, splitIntoCards } from './sections'

/**
 * Each row overrides only what it is about. The mobile row differs from the first just in rate
 * coming before help.
 */
const EVERYTHING = { isEnterprise: false, hasStorage: true, canDownload: true, canRate: true, mobile: false }

it.each([
  [{}, 'account records usage orders appearance ai storage security about | download help rate'],
  [
    { mobile: true },
    'account records usage orders appearance ai storage security about | download rate help',
  ],
  [
    { isEnterprise: true, hasStorage: false, canDownload: false, canRate: false },
    'account records usage appearance ai security about | help',
  ],
])('lists what there is with %o', (conditions, listed) => {
  const cards = splitIntoCards(buildNavigationGroups({ ...EVERYTHING, ...conditions }))
  expect(cards.map((items) => items.join(' ')).join(' | ')).toBe(listed)
})
