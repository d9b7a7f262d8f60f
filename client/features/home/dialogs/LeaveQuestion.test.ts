/*
 * Checks both ways of holding back a departure: the dialog that mayLeavePage waits for, and the
 * browser's own question on beforeunload. The meeting port supplies the reason in each case, and
 * its connection is undone when the test finishes.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { mayLeavePage, openMailProgram } from '@/core/leaving'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { draw, settle } from '../testing/screen'
import LeaveQuestion from './LeaveQuestion.vue'

it.each([
  ['a meeting', { isInMeeting: () => true }, 'Refresh'],
  ['what keeps its only text', { hasOnlyCopy: () => true }, 'Discard'],
])('asks before a button loads the page anew and ends %s', async (_, loss, confirm) => {
  const screen = await draw(LeaveQuestion)
  onTestFinished(screen.close)
  expect(await mayLeavePage()).toBe(true)
  onTestFinished(connectPort(meetingPort, loss))
  for (const answer of ['Cancel', confirm]) {
    const mayLeave = mayLeavePage()
    await settle()
    await screen.press(answer)
    expect(await mayLeave).toBe(answer === confirm)
  }
})

it('has the browser ask before a meeting is left, and never otherwise', async () => {
  const isInMeeting = ref(false)
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => isInMeeting.value }))
  onTestFinished((await draw(LeaveQuestion)).close)
  // dispatchEvent returns false when a listener has called preventDefault, which is how a page
  // requests the browser's question.
  const isAsked = (): boolean => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

  expect(isAsked()).toBe(false)
  isInMeeting.value = true
  await nextTick()
  expect(isAsked()).toBe(true)
  // A mail is written in another program.
  let isAskedForMail = true
  // Asks at the very moment of the navigation, when the exemption for mail has to hold; straight
  // afterwards the question must be back.
  vi.spyOn(window.location, 'assign').mockImplementation(() => void (isAskedForMail = isAsked()))
  openMailProgram('mailto:help@example.com')
  expect([isAskedForMail, isAsked()]).toEqual([false, true])
  // A region switch signs out and loads the page anew in one go.
  isInMeeting.value = false
  // No tick in between: the end of the meeting has to count at once, as the reload would not wait
  // for an update.
  expect(isAsked()).toBe(false)
  onTestFinished(connectPort(meetingPort, { hasOnlyCopy: () => true }))
  await nextTick()
  expect(isAsked()).toBe(true)
})
