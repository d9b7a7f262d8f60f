/** Light taps under the finger: one for every pressed control, a stronger one for controls that snap. */
import { isAndroidApp, isApp, PHONE_PLUGIN, phonePlugin } from './plugins'

interface HapticsPlugin {
  vibrate(options: { duration: number }): Promise<void>
  impact(options: { style: 'LIGHT' | 'MEDIUM' }): Promise<void>
}

interface Haptic {
  /**
   * A second play of the same haptic within this time is dropped, not delayed.
   */
  minIntervalMs: number
  vibrationMs: number
  impact: 'LIGHT' | 'MEDIUM'
}

const BUTTON: Haptic = { minIntervalMs: 60, vibrationMs: 8, impact: 'LIGHT' }
const SNAP: Haptic = { minIntervalMs: 90, vibrationMs: 32, impact: 'MEDIUM' }

const PRESSABLE = [
  'button',
  '[role="button"]',
  '.el-button',
  'a[href]',
  'input[type="button"]',
  'input[type="submit"]',
  'input[type="reset"]',
  '.cursor-pointer',
  '[data-haptic="true"]',
].join()
const DISABLED = ':disabled, [aria-disabled="true"], .is-disabled'
const IGNORED = '[data-haptic-ignore="true"]'

let installed = false
let broken = false
/**
 * Keyed by the haptic object, so a button tap doesn't use up the interval of a snap.
 */
const lastPlayed = new Map<Haptic, number>()

async function play(haptic: Haptic): Promise<void> {
  const now = performance.now()
  if (now - (lastPlayed.get(haptic) ?? -Infinity) < haptic.minIntervalMs) return
  // Noted before the plugin is asked, so a second event is dropped even while the first call is
  // still pending.
  lastPlayed.set(haptic, now)
  const plugin = phonePlugin<HapticsPlugin>(PHONE_PLUGIN.haptics)
  if (!plugin) throw new Error('The phone shell has no haptics')
  if (isAndroidApp()) await plugin.vibrate({ duration: haptic.vibrationMs })
  else await plugin.impact({ style: haptic.impact })
}

const isPressable = (element: Element): boolean =>
  element.matches(PRESSABLE) || getComputedStyle(element).cursor === 'pointer'

/** The enabled control that was pressed, unless it or anything around it is to stay silent. */
function pressedControl(target: EventTarget | null): Element | null {
  if (!(target instanceof Element) || target.closest(IGNORED)) return null
  // An icon's inner shape is an SVG element, so the search starts at its parent and climbs to the
  // button around it.
  let element = target instanceof HTMLElement ? target : target.parentElement
  while (element && !isPressable(element)) element = element.parentElement
  // With no control found the comparison is with undefined, not false, and the result is null.
  return element?.matches(DISABLED) === false ? element : null
}

export function installButtonHaptics(): void {
  if (installed || !isApp()) return
  installed = true
  const onPress = (event: Event): void => {
    if (broken || !event.isTrusted || !pressedControl(event.target)) return
    play(BUTTON).catch((error: unknown) => {
      // One failure silences buttons and snaps until the module is loaded anew; a failed snap
      // alone doesn't set this.
      broken = true
      console.debug('[haptics] Switched off:', error)
    })
  }
  // One tap can bring both events. A click within 60 ms of its pointerup is dropped by the
  // interval, while a click without a pointerup still plays. Capturing hears them even if a
  // control stops their way up.
  document.addEventListener('pointerup', onPress, true)
  document.addEventListener('click', onPress, true)
}

export function triggerSnapHaptic(): void {
  if (broken || !isApp()) return
  play(SNAP).catch((error: unknown) => console.debug('[haptics] No snap:', error))
}
