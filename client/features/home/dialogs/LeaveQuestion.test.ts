import { expect, it, onTestFinished } from 'vitest'
import { mayLeavePage } from '@/core/leaving'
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
