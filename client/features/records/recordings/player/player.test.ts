/*
 * Checks how peaks become bar heights, and how dragging the player's slider turns into seeks on a
 * fake phone. The drag tests start a recording through the store, draw the player and send the
 * slider the events a browser would. An input event only moves the slider, and the change event
 * ends the drag. Holding back an answer of the plugin lets a test act while the phone is still
 * busy.
 */
import { expect, it } from 'vitest'
import { useLocalRecordingsStore } from '../store'
import { ADA, enterPhone, recordingRow, settle, show, taskState } from '../testing/shells'
import RecordingPlayer from './RecordingPlayer.vue'
import { barHeights } from './waveform'

// A peak of 128 is about -6 dB, which leaves 0.889 of the 54 dB range: 1 + 0.889 * 19 = 17.9.
// Silence stays at 1 pixel. With two peaks for four bars each peak is drawn twice.
it.each([
  [[255, 128, 1, 0], 4, [20, 17.9, 3.1, 1]],
  [[0, 255], 4, [1, 1, 20, 20]],
  [[0, 0, 255, 0, 0, 0, 0], 2, [20, 1]],
  [[], 4, []],
])('draws the peaks %j as %i bars', (peaks, count, heights) => {
  expect(barHeights(peaks, count).map((height) => Number(height.toFixed(1)))).toEqual(heights)
})

async function playOnPhone() {
  const { plugin } = enterPhone()
  plugin.rowsOf(ADA).push(recordingRow(1))
  const store = useLocalRecordingsStore()
  await store.refresh(false)
  await store.play(store.rows[0]!)
  show(RecordingPlayer)
  const range = document.querySelector('input')!
  async function dragTo(seconds: number): Promise<void> {
    range.value = String(seconds)
    range.dispatchEvent(new Event('input'))
    await settle()
  }
  return { plugin, store, range, dragTo }
}

it('does not seek back while the phone is still on its way to where the drag ended', async () => {
  const { plugin, store, range, dragTo } = await playOnPhone()
  const answer = plugin.hold('controlPlayback')
  await dragTo(45)
  // The end of one drag sends both events, and the second comes while the seek is still
  // unanswered.
  for (const event of ['pointerup', 'change']) {
    range.dispatchEvent(new Event(event))
    await settle()
  }
  answer()
  await settle()
  expect(store.position).toBe(45)
})

it('seeks when a drag ends, unless a task has started meanwhile', async () => {
  const { plugin, store, range, dragTo } = await playOnPhone()
  const times = () => document.querySelector('.times')!.textContent
  await dragTo(45)
  // During the drag the times already follow the slider, 45 of 60 seconds, while the store has not
  // moved.
  expect([times(), store.position]).toEqual(['0:45−0:15', 0])
  range.dispatchEvent(new Event('change'))
  await settle()
  expect(store.position).toBe(45)

  await dragTo(10)
  plugin.hold('setPlaybackBusy')
  store.syncCapture(taskState('starting', null))
  range.dispatchEvent(new Event('change'))
  await settle()
  // The drag to 10 is dropped, and the times return to the position of the store.
  expect([times(), store.position]).toEqual(['0:45−0:15', 45])
})
