/** Draws a piece of interface in a real page, with the looks that the application gives it. */
import { createPinia, disposePinia } from 'pinia'
import { createApp, nextTick, type Plugin, type VNodeChild } from 'vue'
import 'element-plus/es/components/base/style/css'
import 'element-plus/theme-chalk/dark/css-vars.css'
import { loadPositioning } from '../floating/usePosition'
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/controls.css'

await loadPositioning()

export interface Stage {
  /** Takes it all off the page again. */
  clear(): void
}

export function put(render: () => VNodeChild, plugins: Plugin[] = []): Stage {
  const host = document.body.appendChild(document.createElement('div'))
  const pinia = createPinia()
  const app = createApp({ render }).use(pinia)
  for (const plugin of plugins) app.use(plugin)
  app.mount(host)
  return {
    clear() {
      app.unmount()
      host.remove()
      disposePinia(pinia)
    },
  }
}

const nextFrame = (): Promise<void> => new Promise((resolve) => requestAnimationFrame(() => resolve()))

/** Until the page has been painted with all that was changed. */
export async function painted(): Promise<void> {
  await nextTick()
  await nextFrame()
  await nextFrame()
}

const isMoving = (one: Animation): boolean => one.effect?.getComputedTiming().endTime !== Infinity

/** Brings every motion on the page to its end, and waits for what leaves with it. */
export async function still(): Promise<void> {
  for (let quietRounds = 0; quietRounds < 2; quietRounds += 1) {
    await painted()
    const moving = document.getAnimations().filter(isMoving)
    for (const one of moving) one.finish()
    if (moving.length > 0 || document.querySelector('[class*="-leave-active"]')) quietRounds = -1
  }
}

export const labelOf = (element: Element | null): string | null =>
  element && (element.getAttribute('aria-label') ?? element.textContent?.trim() ?? '')
/** Name of what has the focus. */
export const focused = (): string | null => labelOf(document.activeElement)
