/**
 * On Android the page goes on running behind other apps. Whatever only draws asks `isUiForeground` and
 * rests while nobody can see it; everywhere else the flag stays true.
 */
import { computed, type ComputedRef, readonly, ref } from 'vue'
import {
  isAndroidApp,
  PHONE_PLUGIN,
  type PhoneAppPlugin,
  type PhoneListenerHandle,
  phonePlugin,
} from './plugins'

const PAUSED_CLASS = 'android-ui-paused'
const FRAMES_UNTIL_SHOWN = 2

const foreground = ref(true)
export const isUiForeground = readonly(foreground)

/** A computed value that keeps what it last had while the interface is in the background. */
export function freezeWhileBackground<T>(getter: () => T): ComputedRef<T> {
  let last: { value: T } | null = null
  return computed(() => {
    if (foreground.value || !last) last = { value: getter() }
    return last.value
  })
}

/** Follows the Android app's state until the returned function is called. */
export function watchAndroidUiForeground(): () => void {
  const app = isAndroidApp() ? phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app) : null
  if (!app) return () => undefined

  const root = document.documentElement
  let stopped = false
  let events = 0
  let frame = 0
  let listener: PhoneListenerHandle | null = null

  /** The first drawn frames still show the old picture, so the styles come back after them. */
  const showAfter = (frames: number): void => {
    frame = requestAnimationFrame(() => {
      if (frames > 1) showAfter(frames - 1)
      else root.classList.remove(PAUSED_CLASS)
    })
  }

  const apply = (active: boolean): void => {
    cancelAnimationFrame(frame)
    foreground.value = active
    if (active) showAfter(FRAMES_UNTIL_SHOWN)
    else root.classList.add(PAUSED_CLASS)
  }

  const start = async (): Promise<void> => {
    const handle = await app.addListener('appStateChange', ({ isActive }) => {
      events += 1
      if (!stopped) apply(isActive)
    })
    if (stopped) return void handle.remove()
    listener = handle
    const eventsBefore = events
    const { isActive } = await app.getState()
    if (!stopped && events === eventsBefore) apply(isActive)
  }
  start().catch((error: unknown) => console.debug('[platform] The app state is not followed:', error))

  return () => {
    stopped = true
    cancelAnimationFrame(frame)
    void listener?.remove()
    foreground.value = true
    root.classList.remove(PAUSED_CLASS)
  }
}
