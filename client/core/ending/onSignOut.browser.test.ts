/*
 * Checks both directions of a sign-out: `endMeetings` ends the meeting of this window silently,
 * while a message from a second channel of the same name also runs `onCutOff`.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { meetingPort } from '../meeting'
import { connectPort } from '../port'
import { endMeetings, followSignOuts } from './onSignOut'

test('a sign-out ends the meeting here, and is told of only when it comes from another window', async () => {
  const onCutOff = vi.fn<() => void>()
  const isInMeeting = ref(true)
  let isAnswered: Promise<unknown> = Promise.resolve()
  connectPort(meetingPort, {
    isInMeeting: () => isInMeeting.value,
    async endMeeting() {
      await isAnswered
      isInMeeting.value = false
    },
  })
  followSignOuts(onCutOff)
  const otherWindow = new BroadcastChannel('rovuze-end-meetings')
  // `endMeeting` stays pending until this channel has heard the broadcast, so without one the
  // meeting here would never be marked as ended.
  isAnswered = new Promise((resolve) => (otherWindow.onmessage = resolve))
  await endMeetings()
  expect([isInMeeting.value, onCutOff.mock.calls.length]).toEqual([false, 0])

  isInMeeting.value = true
  otherWindow.postMessage(null)
  await expect.poll(() => isInMeeting.value).toBe(false)
  expect(onCutOff).toHaveBeenCalledOnce()
  otherWindow.close()
})
