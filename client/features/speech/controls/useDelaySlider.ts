/** Pressing, dragging and keys on the delay slider. A drag reports its step once, when it ends. */
import { useEventListener } from '@vueuse/core'
import { computed, ref, type Ref, watch } from 'vue'
import { triggerSnapHaptic } from '@/core/platform'
import { HANDLE_INSET, nearestIndex, stopWidths } from './delayStops'

/**
 * Less movement than this leaves the step where the press put it, so a shaky finger doesn't change
 * it.
 */
const DRAG_THRESHOLD_PX = 3
/**
 * Steps to move by index, not seconds. The infinite ones are cut to the first or last index in
 * onKeyDown.
 */
const KEY_STEPS: Partial<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowDown: -1,
  ArrowRight: 1,
  ArrowUp: 1,
  Home: -Infinity,
  End: Infinity,
}

export interface DelaySliderOptions {
  track: Readonly<Ref<HTMLElement | null>>
  steps: Readonly<Ref<readonly number[]>>
  /**
   * A getter, so that the watch and the computed index below can follow the owner's value.
   */
  value(): number
  choose(seconds: number): void
}

export function useDelaySlider({ track, steps, value, choose }: DelaySliderOptions) {
  const stops = computed(() => stopWidths(steps.value))
  // Set from press to release; it also decides whether the listeners below are attached.
  const press = ref<{ startX: number; isDragging: boolean }>()
  /** Shown in place of the owner's value until that has followed. */
  const heldIndex = ref<number>()
  const ownerIndex = computed(() => nearestIndex(steps.value, value()))
  const index = computed(() => heldIndex.value ?? ownerIndex.value)

  // Turns a pointer position into a fill width: 95 px from the left edge gives 101, nearest to the
  // default stop at 100. The haptic comes only when the step changes.
  function holdAt(clientX: number): void {
    const width = clientX - (track.value?.getBoundingClientRect().left ?? 0) + HANDLE_INSET
    const nearest = nearestIndex(stops.value, width)
    if (nearest !== index.value) triggerSnapHaptic()
    heldIndex.value = nearest
  }

  function onPointerDown({ button, clientX, pointerId, isTrusted }: PointerEvent): void {
    if (button !== 0) return
    press.value = { startX: clientX, isDragging: false }
    holdAt(clientX)
    track.value?.focus({ preventScroll: true })
    // Only a real pointer can be captured.
    if (isTrusted) track.value?.setPointerCapture(pointerId)
  }

  function move({ clientX }: PointerEvent): void {
    if (!press.value) return
    // Once a drag, it stays one, even if the pointer returns to where it started.
    press.value.isDragging ||= Math.abs(clientX - press.value.startX) >= DRAG_THRESHOLD_PX
    if (press.value.isDragging) holdAt(clientX)
  }

  /** One release arrives by several events; the first one ends the press. */
  function release(): void {
    if (!press.value) return
    press.value = undefined
    choose(steps.value[index.value]!)
    // If the owner already has this step, its value may not change and the watch would not clear
    // the hold. Otherwise the hold stays until the owner follows, so the handle doesn't jump back.
    if (heldIndex.value === ownerIndex.value) heldIndex.value = undefined
  }

  // Other keys keep their usual effect. At an end the same step is chosen again: with four steps,
  // index 3 + 1 is cut to 3.
  function onKeyDown(event: KeyboardEvent): void {
    const change = KEY_STEPS[event.key]
    if (!change) return
    event.preventDefault()
    choose(steps.value[Math.min(steps.value.length - 1, Math.max(0, index.value + change))]!)
  }

  watch(value, () => {
    // A value that changes during a press doesn't pull the handle from under the pointer.
    if (!press.value) heldIndex.value = undefined
  })
  // Gives undefined when nothing is pressed, and useEventListener then takes its listeners off.
  // Listening on window and document lets a drag go on, and end, outside the track.
  const whilePressed = <T>(target: () => T) => computed(() => (press.value ? target() : undefined))
  const pressedWindow = whilePressed(() => window)
  useEventListener(pressedWindow, 'pointermove', move)
  useEventListener(pressedWindow, ['pointerup', 'pointercancel', 'blur'], release)
  useEventListener(
    whilePressed(() => document),
    ['touchend', 'touchcancel', 'visibilitychange'],
    release,
  )

  return { stops, index, press, onPointerDown, onKeyDown, release }
}
