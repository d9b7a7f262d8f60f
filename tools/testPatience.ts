import { vi } from 'vitest'

/** How long a test waits for what must come. Everything runs side by side, so a second may be short. */
const PATIENCE_MS = 15_000

const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options })
