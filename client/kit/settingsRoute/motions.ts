/** How pages move between the settings panel, a page and the home screen. */
import { COPIED_DATA_PREFIX, isOrganizationPage } from './cloneForRouteMotion'

/**
 * The target and the arguments of one `element.animate` call, kept as data so that the caller
 * decides when to start it.
 */
export type Motion = [element: Element, frames: PropertyIndexedKeyframes, timing: KeyframeAnimationOptions]

/**
 * On the live page the attribute has the plain `data-` prefix; copying renames it, so this finds
 * parts of a copy only.
 */
const DISMISS_DELAY = `${COPIED_DATA_PREFIX}settings-route-dismiss-delay`
const LEAVING = 'cubic-bezier(.4,0,1,1)'
const TURN = { duration: 280, easing: 'cubic-bezier(.22,1,.36,1)' }
const FADE_OUT = { opacity: [1, 0] }

const moveTo = (transform: string) => ({ transform: ['none', transform] })
const comeFrom = (transform: string) => ({ transform: [transform, 'none'] })

export function closingMotions(page: HTMLElement, fades: boolean): Motion[] {
  // Comes before the look at `fades`, which makes no difference to this page.
  if (isOrganizationPage(page)) {
    return [[page, { ...FADE_OUT, ...moveTo('translateX(-32px)') }, { duration: 280, easing: 'ease-in' }]]
  }
  if (!fades) {
    // Starts from the inline radius that the copy was given from the live page's computed style.
    const borderRadius = [page.style.borderRadius, '24px 24px 0 0']
    return [[page, { ...moveTo('translateY(100%)'), borderRadius }, { duration: 320, easing: LEAVING }]]
  }
  const parts = [...page.querySelectorAll(`[${DISMISS_DELAY}]`)].map((part): Motion => [
    part,
    { ...FADE_OUT, ...moveTo('translateX(-13px)') },
    {
      duration: 180,
      easing: 'cubic-bezier(.7,0,.84,0)',
      delay: Number(part.getAttribute(DISMISS_DELAY)) || 0,
    },
  ])
  // The page fades from 320 to 400 ms. A part takes 180 ms, so one with a delay above 220 would
  // still be moving when the page is gone.
  if (parts.length > 0) return [...parts, [page, FADE_OUT, { duration: 80, delay: 320 }]]
  return [
    [page, { ...FADE_OUT, ...moveTo('translateY(12px) scale(0.98)') }, { duration: 220, easing: LEAVING }],
  ]
}

export function turningMotions(
  outgoing: Element,
  incoming: Element,
  isBack: boolean,
  fades: boolean,
): Motion[] {
  if (fades) {
    return [
      [outgoing, FADE_OUT, TURN],
      [incoming, { opacity: [0, 1], ...comeFrom('translateX(-13px)') }, TURN],
    ]
  }
  // Forward, the old page shifts 25% left while the new one comes in from the right edge; back is
  // the mirror of that.
  return [
    [outgoing, moveTo(`translateX(${isBack ? 100 : -25}%)`), TURN],
    [incoming, comeFrom(`translateX(${isBack ? -25 : 100}%)`), TURN],
  ]
}
