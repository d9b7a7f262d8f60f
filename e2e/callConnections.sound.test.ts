/*
 * Puts calls on lines that hang, stand still, thin out or are cut, and checks both what the pages
 * tell people and what reaches the service. Each visitor comes with a line the test controls, and
 * call() brings two of them into an answered call with sound from both sides. Recovery is measured
 * by new frames at the service, since a page alone can't prove that its sound arrived.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CallSide } from '../local/service/call/side'
import { askToJoin, button, hangUp, invite, latestCall } from './support/call'
import { comeBack } from './support/journey'
import { BACK_WITHIN, expectMissedSpeech, MISSED_BY_OTHERS, openVisitorOnLine } from './support/line'
import { openStage, type Stage } from './support/stage'
import { cause, loseAnswer } from './support/tasks'

vi.setConfig({ testTimeout: 150_000 })

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
})
afterEach(() => stage.close())

const arrive = () => openVisitorOnLine(stage)

async function call() {
  const [host, guest] = [await arrive(), await arrive()]
  await comeBack(host.page, stage)
  await guest.page.goto(await invite(host.page))
  await askToJoin(guest.page, 'Li')
  await button(host.page, 'Slide to answer').press('Enter')
  const room = latestCall(stage.service)
  await expectFlow(room.host, room.guest)
  return { host, guest, room }
}

/**
 * Notes the counts first, then polls until every side has more than 5 new frames: a side at 40 has
 * to reach 46. Frames from before the call of this function don't count, so call it after the line
 * has been restored.
 */
async function expectFlow(...sides: CallSide[]): Promise<void> {
  const before = sides.map(({ frames }) => frames.length)
  await expect
    .poll(() => sides.every(({ frames }, at) => frames.length > before[at]! + 5), BACK_WITHIN)
    .toBe(true)
}

it('brings both sides of a call back although their first tries hang', async () => {
  const { host, guest, room } = await call()
  // Swallowing has to start before the drop. The other way round, a first try could get through
  // before it hangs.
  for (const { line } of [host, guest]) line.swallowNew(true)
  await cause(stage.service, { drop: true })
  await host.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  await sleep(12_000)
  for (const { line } of [host, guest]) line.swallowNew(false)
  await expectFlow(room.host, room.guest)
})

it("tells of a call's dead line, and sends none of the old sound when it lives again", async () => {
  const { host, guest, room } = await call()
  guest.line.stand()
  await guest.page
    .getByText(/reconnect/i)
    .first()
    .waitFor({ timeout: 10_000 })
  await sleep(20_000)
  // Counted after 20 seconds of standing still, so the difference below holds just what the
  // revived line delivers.
  const { length } = room.guest.frames
  guest.line.goOn()
  // At 0.128 seconds a frame, 31 frames (3.968) pass the limit and 32 (4.096) don't. Sending the
  // 20 seconds of the outage afterwards would go far beyond it.
  await sleep(1000)
  // What had left before anybody could know that the line was dead.
  expect((room.guest.frames.length - length) * 0.128).toBeLessThan(4)
  await expectFlow(room.guest)
  await Promise.all([expectMissedSpeech(guest.page), expectMissedSpeech(host.page, MISSED_BY_OTHERS)])
})

it.each(['host', 'guest'] as const)(
  'tells a %s for as long as their line loses what they say',
  async (name) => {
    const sides = await call()
    const { page, line } = sides[name]
    const warning = page.getByText('Some audio could not be uploaded in time')
    expect(await warning.count()).toBe(0)
    // Half of what the sound takes.
    line.thin(16_000)
    await warning.waitFor({ timeout: 15_000 })
    const { length } = sides.room[name].frames
    // Looks once a second, because a warning that flickers would pass a single check at the end.
    for (let second = 0; second < 15; second += 1) {
      await sleep(1000)
      expect(await warning.isVisible(), `after ${second} s`).toBe(true)
    }
    // Fifteen seconds of sound would be about 117 frames. At most 93 (11.904 seconds) may have
    // arrived, which shows that the thinned line really lost some.
    expect((sides.room[name].frames.length - length) * 0.128).toBeLessThan(12)
    line.thin(null)
    await warning.waitFor({ state: 'detached', timeout: 25_000 })
    await sleep(5000)
    expect(await warning.count()).toBe(0)
  },
)

it('tells a host who waits of a dead line, and rings soon after it lives again', async () => {
  const [host, guest] = [await arrive(), await arrive()]
  await comeBack(host.page, stage)
  const link = await invite(host.page)
  await host.page.keyboard.press('Escape')
  host.line.stand()
  await host.page.getByText('The network is unstable').waitFor({ timeout: 15_000 })
  await guest.page.goto(link)
  await askToJoin(guest.page, 'Li')
  // The guest's request is at the service while the host's line still stands. The ring is thus due
  // as soon as the line goes on, and its 6 seconds count from there.
  await expect.poll(() => latestCall(stage.service).session.guestOnline).toBe(true)
  await sleep(10_000)
  host.line.goOn()
  await button(host.page, 'Slide to answer').waitFor({ timeout: 6000 })
  expect(await host.page.getByText('The network is unstable').count()).toBe(0)
})

it('finds the call whose creation was never answered', async () => {
  const { page } = await arrive()
  await comeBack(page, stage)
  await page.route('**/call_link/session', loseAnswer)
  await button(page, 'Call mode').click()
  await button(page, /^Start call/).click()
  // The service has created the call although the page never got the answer. Until then there may
  // be no call at all, hence the optional access.
  await expect.poll(() => latestCall(stage.service)?.status).toBe('waiting')
  // Waits for handlers still running, so the second press on Start meets an unhindered route and
  // is offered the lost call, known by its code.
  await page.unrouteAll({ behavior: 'wait' })
  const lost = latestCall(stage.service)
  await button(page, /^Start call/).click()
  await button(page, 'Return to call').click()
  await page.getByText(lost.code).first().waitFor()
})

it('ends a call that was hung up while its line was cut', async () => {
  const { host, room } = await call()
  host.line.cut()
  await host.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  // Taken once the page has noticed the cut. The count must be the same after the line returns, so
  // sound kept during the cut is not sent after hanging up.
  const { length } = room.host.frames
  await hangUp(host.page)
  host.line.goOn()
  await expect.poll(() => room.status, BACK_WITHIN).toBe('ended')
  expect(room.host.frames.length).toBe(length)
})

it('carries out an end of a call that its tab was closed with', async () => {
  const { host, guest, room } = await call()
  host.line.cut()
  await host.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  await hangUp(host.page)
  await host.page.getByText('your call ends as soon as').first().waitFor({ timeout: 15_000 })
  await host.page.close()
  host.line.goOn()
  // With the line alive but the page closed, the call stays active. It is therefore the new page
  // that carries out the end, from what the closed one left in their shared browser context.
  await sleep(2000)
  expect(room.status).toBe('active')
  const next = await host.context.newPage()
  await next.goto(stage.client.url)
  await expect.poll(() => room.status, BACK_WITHIN).toBe('ended')
  await guest.page.getByRole('heading', { name: 'The call has ended' }).waitFor()
  await button(next, /^Start call/).waitFor()
  expect(await button(next, 'Return to call').count()).toBe(0)
})
