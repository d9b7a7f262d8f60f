/*
 * Sends unload events to the window and checks whether the composable stops them, which is how a
 * page makes the browser ask.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { openMailProgram } from '@/core/leaving'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { useLeaveQuestion } from './useLeaveQuestion'

it('has the browser ask before a meeting is left, and never otherwise', async () => {
  const isInMeeting = ref(false)
  connectPort(meetingPort, { isInMeeting: () => isInMeeting.value })
  const scope = effectScope()
  scope.run(useLeaveQuestion)
  onTestFinished(() => scope.stop())
  // dispatchEvent returns false once a listener has cancelled the event, hence the negation.
  const isAsked = (): boolean => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

  expect(isAsked()).toBe(false)
  isInMeeting.value = true
  await nextTick()
  expect(isAsked()).toBe(true)
  // A mail is written in another program.
  let isAskedForMail = true
  // The stub asks at the very moment the mail address is opened: the question is off then, and on
  // again afterwards.
  vi.spyOn(window.location, 'assign').mockImplementation(() => void (isAskedForMail = isAsked()))
  openMailProgram('mailto:help@example.com')
  expect([isAskedForMail, isAsked()]).toEqual([false, true])
  // A region switch signs out and loads the page anew in one go.
  isInMeeting.value = false
  // No tick is awaited, so a state that is updated a tick later would fail here.
  expect(isAsked()).toBe(false)
  onTestFinished(connectPort(meetingPort, { hasOnlyCopy: () => true }))
  await nextTick()
  expect(isAsked()).toBe(true)
})
