import { cloneForRouteMotion } from '@/kit/settingsRoute'
import { SLIDE_EASING } from './useMotionAllowed'

const TIMING: KeyframeAnimationOptions = { duration: 280, easing: SLIDE_EASING, fill: 'both' }

export interface PageSlide {
  /** To be called once the live column shows the new page. Resolves when the slide has ended, in any way. */
  play(): Promise<void>
  /** Removes the copy and gives the live column back. */
  end(): void
}

/** Covers the page column with a copy of itself, under which the next page can be drawn. */
export function preparePageSlide(column: HTMLElement, viewport: HTMLElement, isBack: boolean): PageSlide {
  const copy = cloneForRouteMotion(column, viewport)
  Object.assign(copy.style, { left: '0', top: '0', zIndex: isBack ? '2' : '0', pointerEvents: 'none' })
  column.inert = true
  column.style.zIndex = '1'
  let animations: Animation[] = []

  const away = (isNear: boolean): string => `translateX(${isNear ? -25 : 100}%)`
  return {
    async play() {
      animations = [
        copy.animate({ transform: ['none', away(!isBack)] }, TIMING),
        column.animate({ transform: [away(isBack), 'none'] }, TIMING),
      ]
      await Promise.allSettled(animations.map(({ finished }) => finished))
    },
    end() {
      for (const animation of animations) animation.cancel()
      copy.remove()
      column.inert = false
      column.style.zIndex = ''
    },
  }
}
