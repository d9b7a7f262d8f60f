/*
 * Drives the switch and the volume knob with real pointer and key events in a browser and compares
 * the values they emit. Each test mounts one control with `put`, collects its `update:modelValue`
 * events in a list and checks the whole list, so a missing, repeated or extra event fails as well.
 * No model value is passed in, so the controls start from their own defaults.
 */
import { afterEach, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h } from 'vue'
import { put, type Stage } from '../testing/stage'
import SlidingToggleSwitch from './SlidingToggleSwitch.vue'
import VolumeKnob from './VolumeKnob.vue'

let stage: Stage
// Clears whatever the last test mounted, so every test here has to assign `stage`.
afterEach(() => stage.clear())

/**
 * Both points are measured from the element's top left corner, and the drag starts and ends on the
 * same element. `force` skips the checks whether it can be acted on.
 */
const drag = (element: Element, [fromX, fromY]: [number, number], [x, y]: [number, number]): Promise<void> =>
  userEvent.dragAndDrop(element, element, {
    sourcePosition: { x: fromX, y: fromY },
    targetPosition: { x, y },
    force: true,
  })

// Each row holds a name, whether the switch is disabled, the gesture and the events expected. A
// slip of 3 pixels, from 20 to 23, still counts as a tap. A move of 20 pixels is a drag, and since
// it ends on the side where it began it emits nothing, while one to 80 crosses over.
it.each<[string, boolean, (track: Element) => Promise<void>, boolean[]]>([
  ['a tap', false, (track) => userEvent.click(track), [true]],
  ['a tap that slips', false, (track) => drag(track, [20, 16], [23, 16]), [true]],
  ['a drag across', false, (track) => drag(track, [20, 16], [80, 16]), [true]],
  ['a drag on its own side', false, (track) => drag(track, [20, 16], [40, 16]), []],
  ['the keyboard', false, () => userEvent.keyboard('{Tab}{Enter}'), [true]],
  ['a tap while disabled', true, (track) => userEvent.click(track, { force: true }), []],
])('the switch answers %s', async (_what, disabled, act, expected) => {
  const heard: boolean[] = []
  stage = put(() => h(SlidingToggleSwitch, { disabled, 'onUpdate:modelValue': (isOn) => heard.push(isOn) }))
  // The keyboard row ignores the element passed to it and reaches the switch with Tab.
  await act(document.querySelector('button')!)
  expect(heard).toEqual(expected)
})

// Three gestures, three values: the arrow key gives 0.75, a drag to the lower left 0.5 and one to
// the upper right 1. An additional value emitted on the way would make the list longer and fail
// the test.
it('the volume follows keys and the direction of the pointer', async () => {
  const heard: number[] = []
  stage = put(() => h(VolumeKnob, { 'onUpdate:modelValue': (volume) => heard.push(volume) }))
  await userEvent.keyboard('{Tab}{ArrowUp}')
  await drag(document.querySelector('.knob')!, [40, 40], [10, 85])
  await drag(document.querySelector('.knob')!, [40, 40], [85, 10])
  expect(heard).toEqual([0.75, 0.5, 1])
})
