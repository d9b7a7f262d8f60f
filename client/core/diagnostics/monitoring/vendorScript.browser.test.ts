/*
 * Loads real script addresses in a browser and counts the script elements left in the document,
 * which shows whether a load was shared, cleaned up or never begun.
 */
import { expect, test } from 'vitest'
import { loadVendorScript } from './vendorScript'

const here = (path: string): string => new URL(path, location.origin).href
const elements = (address: string): number => document.querySelectorAll(`script[src="${address}"]`).length

test('a script is loaded once, and again after a failure', async () => {
  const present = here('/@vite/env')
  // Both calls start before the script has arrived, so the second must join the first.
  await Promise.all([loadVendorScript(present, 'vendor'), loadVendorScript(present, 'vendor')])
  expect(elements(present)).toBe(1)

  const missing = here('/@id/no-such-script.js')
  await expect(loadVendorScript(missing)).rejects.toThrow('Could not load')
  // A failed element has to go, or the next call could take it for a loaded script.
  expect(elements(missing)).toBe(0)
  await expect(loadVendorScript(missing)).rejects.toThrow('Could not load')
})

test('nothing is loaded over an open line', async () => {
  const address = 'http://sdk.example/script.js'
  await expect(loadVendorScript(address)).rejects.toThrow('Refused')
  expect(elements(address)).toBe(0)
})
