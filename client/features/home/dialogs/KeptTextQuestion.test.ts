/*
 * Checks that the drawn question holds back mayLeavePage once the meeting port reports an only
 * copy, and that the pressed button decides the result.
 */
import { expect, it, onTestFinished } from 'vitest'
import { mayLeavePage } from '@/core/leaving'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { draw, settle } from '../testing/screen'
import KeptTextQuestion from './KeptTextQuestion.vue'

it('asks before a button loads the page anew that has the only text of a meeting', async () => {
  const screen = await draw(KeptTextQuestion)
  onTestFinished(screen.close)
  expect(await mayLeavePage()).toBe(true)
  onTestFinished(connectPort(meetingPort, { hasOnlyCopy: () => true }))
  for (const answer of ['Cancel', 'Discard']) {
    // Not awaited here, because only the press below settles it.
    const mayLeave = mayLeavePage()
    await settle()
    await screen.press(answer)
    expect(await mayLeave).toBe(answer === 'Discard')
  }
})
