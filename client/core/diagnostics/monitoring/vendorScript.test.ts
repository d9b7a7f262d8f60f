/*
 * Runs the loader on fake timers against a page that never answers.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { loadVendorScript } from './vendorScript'

it('gives up a script that is never answered, and tries again when it is asked for again', async () => {
  vi.useFakeTimers()
  // The element never reaches the document, so neither load nor error fires and only the timeout
  // can end the wait.
  const insert = vi.spyOn(document.head, 'append').mockImplementation(() => {})
  onTestFinished(() => {
    vi.useRealTimers()
    insert.mockRestore()
  })
  for (const tries of [1, 2]) {
    // The expectation is attached before time advances, so the rejection finds a handler.
    const loading = expect(loadVendorScript('https://sdk.example/script.js')).rejects.toThrow(
      'Could not load',
    )
    await vi.advanceTimersByTimeAsync(20_000)
    await loading
    expect(insert).toHaveBeenCalledTimes(tries)
  }
})
