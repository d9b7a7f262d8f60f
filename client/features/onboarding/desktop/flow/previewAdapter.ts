/** Stand-ins that let the flow be reviewed without devices and without the service. */
import { fieldHasKeywords } from '../../content/fields'
import type { DesktopOnboardingServices } from './stepMachine'

const GENERATION_MS = 6400

const DEFAULT_KEYWORDS = [
  'User Lifecycle',
  'MAU',
  'Private Traffic',
  'DAU',
  'Low-frequency, High-value',
  'MVP',
  'Closed Loop',
]

/**
 * An abort clears the timer and rejects, which ends `generate` before it returns anything. Once
 * the time is up the promise is settled, and a later abort changes nothing.
 */
function wait(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, ms)
    signal.addEventListener('abort', () => {
      clearTimeout(timer)
      reject(new DOMException('The generation was aborted', 'AbortError'))
    })
  })
}

/**
 * `state` picks the outcome to look at: `denied` and `unavailable` answer the permission request,
 * `generation-error` and `empty` shape the generation after its wait. Any other value, such as
 * `ready`, grants and succeeds, with the typed background handed back as the context.
 */
export const createDesktopOnboardingPreviewAdapter = (
  state: string,
  sampleKeywords: () => string[] = () => DEFAULT_KEYWORDS,
): DesktopOnboardingServices => ({
  requestPermission: async () => (state === 'denied' || state === 'unavailable' ? state : 'granted'),
  async generate({ field, context }, signal) {
    await wait(GENERATION_MS, signal)
    if (state === 'generation-error') throw new Error('The previewed generation failed')
    if (state === 'empty') return { keywords: [], context: '' }
    return { keywords: fieldHasKeywords(field) ? sampleKeywords() : [], context }
  },
})
