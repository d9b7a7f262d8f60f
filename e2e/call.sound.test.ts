/*
 * Drives calls between browser pages and checks them from both ends: what the pages show and play,
 * and what the service's call object holds. Each test gets a fresh stage whose speech is set to
 * tones, and openSide opens a visitor with readers for the pitches played and the microphones
 * used. openBoth goes as far as a guest who has opened the link, from where a test asks, answers,
 * disturbs and hangs up. Tests on clocks, regions and phones build their own start. Expectations
 * on the service mostly poll, since the pages reach it in their own time.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest'
import { cloneOf } from '../local/service/areas/voiceClone'
import type { CallSide } from '../local/service/call/side'
import { applyFaults } from '../local/service/faults'
import { startService } from '../local/service/server'
import { loudness, wavFile } from '../local/service/sound'
import { clientOf } from '../local/service/testing'
import { CLIENT_DIST } from '../tools/clientBuild'
import { serveClient } from '../tools/clientServer'
import { expectAccessible } from './support/accessibility'
import {
  askToJoin,
  button,
  expectFlowing,
  hangUp,
  hearVoice,
  invite,
  latestCall,
  probeCall,
  slide,
} from './support/call'
import { comeBack, readUntil, signIn } from './support/journey'
import { putIntoPhone } from './support/phone'
import { openStage, openVisitor, type Stage, type VisitorOptions, withMicrophone } from './support/stage'
import { compareSound, readTimeCode, writeTimeCodedSound } from './support/timeCodedSound'

const PHONE: VisitorOptions = { width: 390, height: 780, hasTouch: true }
const LONG_MS = 150_000
/** The guest's sound is the host's from this second on, so the service can't take one for the other. */
const GUEST_FROM_SECONDS = 25

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
  stage.service.world.settings.speech = 'tones'
})
afterEach(() => stage.close())

/**
 * Merges the visitor with the call probe's readers, so a test takes page, log, pitches and
 * microphones from one object. The default for `on` is evaluated at each call and so picks up the
 * stage that beforeEach has just made. Closing is registered per visitor, so a test that fails
 * halfway still closes those it opened.
 */
async function openSide(options?: VisitorOptions, on = stage) {
  const visitor = await openVisitor(on, options)
  onTestFinished(visitor.close)
  return { ...visitor, ...(await probeCall(visitor.page)) }
}

/**
 * The guest's page stands on the link but hasn't asked to join yet. The call is read from the
 * service as the latest one, so nothing may create another between the invitation and that line.
 */
async function openBoth() {
  const soundFile = join(stage.folder, 'guest.wav')
  writeTimeCodedSound(soundFile, 30, GUEST_FROM_SECONDS)
  const [host, guest] = [await openSide(), await openSide(PHONE, withMicrophone(stage, soundFile))]
  await comeBack(host.page, stage)
  const link = await invite(host.page)
  await guest.page.goto(link)
  return { host, guest, link, call: latestCall(stage.service) }
}

/**
 * Takes at most the first 30 frames. A side with fewer gives a shorter sound without an error, so
 * wait for enough frames before calling it.
 */
const soundOf = ({ frames }: CallSide): Buffer => wavFile(Buffer.concat(frames.slice(0, 30)))

/**
 * Waits for the heading and fails by timeout. Without the exact match, a short name such as "Li"
 * would also be found inside a longer heading.
 */
const seeHeading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true }).waitFor()

it(
  'carries a call: invite, consent, ring, answer, talk both ways, mute, hang up',
  { timeout: LONG_MS },
  async () => {
    const { host, guest, call } = await openBoth()
    // The tags have to show up as plain text. If the name were inserted as HTML, the host's
    // heading would read "Li Wei" and the exact match on this string would time out.
    const name = '<b>Li</b> Wei'
    await expectAccessible(host.page, 'the invitation')
    await seeHeading(guest.page, 'ada is inviting you')
    await button(guest.page, /^Your voice/).click()
    await guest.page.getByRole('radio', { name: 'Bruno' }).click()
    await guest.page.getByRole('textbox', { name: 'Your name' }).fill(name)
    await expectAccessible(guest.page, 'the form')
    await guest.page.getByRole('textbox', { name: 'Your name' }).press('Enter')
    // Enter in the name field leads on to the consent, but its button stays disabled until the box
    // is checked.
    expect(await button(guest.page, 'Agree and join').isDisabled()).toBe(true)
    await guest.page.getByRole('checkbox').check()
    // Even with the box checked, the microphone has been neither asked for nor opened. Only the
    // button that follows may do that.
    expect(await guest.microphones()).toEqual({ asked: 0, open: 0 })
    await button(guest.page, 'Agree and join').click()

    await seeHeading(host.page, name)
    // A slide that stops at 0.8 must not answer, so the call is still waiting afterwards. The
    // slide without a fraction then answers it.
    await slide(host.page, 0.8)
    await expectAccessible(host.page, 'the ring')
    expect(call.status).toBe('waiting')
    await slide(host.page)

    await readUntil(host.page, 0, 'We can hear you clearly in Ningbo.')
    await readUntil(guest.page, 0, '各位早上好')
    // The voice is told by the pitches the page played: the host hears the guest as Bruno, the
    // voice picked in the form, while the guest hears the host as Ava.
    expect(await hearVoice(stage.service, host.pitches, 'Bruno')).toContain(
      'We can hear you clearly in Ningbo.',
    )
    expect(await hearVoice(stage.service, guest.pitches, 'Ava')).toContain('各位早上好')
    // The smaller count decides, so both sides have at least 31 frames and soundOf gets its full
    // 30 from each.
    await expect.poll(() => Math.min(call.host.frames.length, call.guest.frames.length)).toBeGreaterThan(30)
    for (const side of [call.host, call.guest]) expect(compareSound(soundOf(side)).brokenEdges).toBe(0)
    expect(readTimeCode(soundOf(call.guest)).at(-1)).toBeGreaterThan(GUEST_FROM_SECONDS)
    await expectAccessible(host.page, "the host's call")
    await expectAccessible(guest.page, "the guest's call")

    // Muting doesn't stop the frames, it empties them: the flow goes on while the loudness falls
    // to exactly 0. The loudness is polled because frames with sound may still be on their way
    // after the click.
    await button(guest.page, 'Mute').click()
    await expectFlowing(call.guest)
    await expect.poll(() => loudness(call.guest.frames.at(-1)!)).toBe(0)

    await hangUp(host.page)
    await seeHeading(guest.page, 'The call has ended')
    await seeHeading(host.page, 'Meeting Records')
    expect([(await host.microphones()).open, (await guest.microphones()).open]).toEqual([0, 0])
    expect(call.task?.state).toBe('ended')
    // No line of the guest's log may contain the seat's secret or a ticket. Comparing the filtered
    // list with an empty one makes a failure print the offending lines.
    expect(guest.log.filter((line) => line.includes(call.seat!.secret) || line.includes('ticket='))).toEqual(
      [],
    )
    expect([...host.problems, ...guest.problems]).toEqual([])
  },
)

it('outlasts cut lines, a server move, a reload and a second tab', { timeout: LONG_MS }, async () => {
  const { world } = stage.service
  world.settings.calls = 'clips'
  const { host, guest, link, call } = await openBoth()
  await button(guest.page, 'Voice clone').click()
  await button(guest.page, 'Accept & Enable').click()
  await askToJoin(guest.page, 'Li')
  // Enter on the focused control answers just as the full slide does, so a call can be taken by
  // keyboard.
  await button(host.page, 'Slide to answer').press('Enter')
  await hearVoice(stage.service, host.pitches, 'Clone')

  const mishaps = [
    { side: 'host', drop: true },
    { side: 'guest', drop: true },
    { notify: { type: 'call_migrate' } },
  ] as const
  // The flow on both sides is awaited after each mishap, so the next one meets a call that has
  // recovered and a failure belongs to the mishap just applied.
  for (const mishap of mishaps) {
    applyFaults(world, mishap)
    await expectFlowing(call.host, call.guest)
  }
  await readUntil(guest.page, 0, '各位早上好')

  // A reload takes the guest away without ending the call. The guest gets back in by asking again,
  // and sound flows without the host answering a second time.
  await guest.page.reload()
  await host.page.getByText('Disconnected').waitFor()
  await host.page.getByText('The call goes on until you end it').waitFor()
  await expectAccessible(host.page, 'a call without its guest')
  await askToJoin(guest.page, 'Li')
  await expectFlowing(call.guest)

  // The new tab belongs to the guest's browser context and shares its storage. The call goes to
  // the page that took it last and the other one shows the notice, so "Return to call" moves it
  // back and the notice changes sides.
  const tab = await guest.context.newPage()
  await tab.goto(link)
  await askToJoin(tab, 'Li')
  const continuesElsewhere = 'Your call continues in another tab or on another device.'
  await seeHeading(guest.page, continuesElsewhere)
  await expectAccessible(guest.page, 'the call in the other tab')
  await expectFlowing(call.guest)
  await button(guest.page, 'Return to call').click()
  await seeHeading(tab, continuesElsewhere)
  await expectFlowing(call.guest)
  await hangUp(guest.page)
  await seeHeading(host.page, 'Meeting Records')
  await host.page.getByText('The other person ended the call').waitFor()
  // One task in the world shows that the cuts, the move, the reload and the change of tabs all
  // stayed within the same call.
  expect([call.endReason, world.tasks.size, (await guest.microphones()).open]).toEqual(['guest_ended', 1, 0])
})

it('lets somebody invite whose clock is ahead, also after a reload', async () => {
  const { page } = await openSide()
  // The page runs an hour ahead (3,600,000 ms) while the service keeps the real time. A page that
  // judged the invitation's age by its own clock alone would be wrong by that hour.
  await page.clock.setSystemTime(Date.now() + 3_600_000)
  await comeBack(page, stage)
  await invite(page)
  const copy = button(page, 'Copy full invitation')
  // A trial click waits until the button could be clicked, but doesn't click it, so nothing is
  // copied.
  await copy.click({ trial: true })
  await page.reload()
  await button(page, 'Return to call').click()
  await copy.click({ trial: true })
})

it('leaves the seat of a guest who withdraws to whoever asks next', { timeout: LONG_MS }, async () => {
  const { host, guest, link } = await openBoth()
  const other = await openSide()
  await other.page.goto(link)
  await seeHeading(other.page, 'ada is inviting you')
  await askToJoin(guest.page, 'Li')
  await seeHeading(host.page, 'Li')
  await button(guest.page, 'Cancel request').click()
  // Wait for the host's page to drop the request before going on, as otherwise the later page
  // could still find the seat taken.
  await button(host.page, 'Invite someone').waitFor()
  const laterPage = await other.context.newPage()
  await laterPage.goto(link)
  await seeHeading(laterPage, 'ada is inviting you')

  // Kim asks from a page opened before Li's request, so a page that was open all along can still
  // take the freed seat. Li, who had it first, is then turned away like anybody else.
  await askToJoin(other.page, 'Kim')
  await seeHeading(host.page, 'Kim')
  await askToJoin(guest.page, 'Li')
  await guest.page.getByText('Someone else has already joined this call').waitFor()
})

it(
  'gives each bad link its own screen, and joins one of the other region at that region',
  { timeout: LONG_MS },
  async () => {
    const cn = await startService()
    const twoRegions = await serveClient(0, stage.service.url, CLIENT_DIST, cn.url)
    onTestFinished(async () => void (await Promise.all([twoRegions.close(), cn.close()])))
    const headers = { 'x-region': 'cn' }
    const token = await clientOf(cn).signIn('wei@example.com', headers)
    // The call is created through the API and no page is opened for its host, so nobody answers
    // and the guest stays at the waiting screen.
    await clientOf(cn).call('POST', '/api/call_link/session', {
      token,
      headers,
      body: { hostLang: 'zh', guestLang: 'en' },
    })
    const call = latestCall(cn)
    const link = `${twoRegions.url}/cn/call/${call.code}`
    const { page } = await openSide(PHONE)

    // The first address has an existing code under the wrong region, the second has the right
    // region on a client served without the second service. Both have to end at the same screen.
    for (const unknown of [
      `${twoRegions.url}/global/call/${call.code}`,
      `${stage.client.url}/cn/call/${call.code}`,
    ]) {
      await page.goto(unknown)
      await seeHeading(page, "This call link doesn't exist")
    }
    await expectAccessible(page)

    await page.goto(link)
    await page.getByText('This call is hosted in another region.').waitFor()
    await askToJoin(page, 'Sam')
    await seeHeading(page, 'Waiting for wei')
    expect(call.session).toMatchObject({ guestName: 'Sam', guestOnline: true })

    const { page: stranger } = await openSide()
    await stranger.goto(link)
    await seeHeading(stranger, 'Someone else has already joined this call')
    // Withdrawing and then ending closes the call for good, so the stranger's reload of the same
    // link changes from "already joined" to "has ended".
    await button(page, 'Cancel request').click()
    await button(page, 'End call').click()
    await seeHeading(page, 'The call has ended')
    await stranger.reload()
    await seeHeading(stranger, 'This call has ended')
  },
)

it(
  "is steered from a phone's rail, with the cloned voices of both accounts",
  { timeout: LONG_MS },
  async () => {
    const { world } = stage.service
    // Both accounts have their clone before any page opens, so either side can switch it on and
    // both isCloned flags can become true.
    for (const address of ['ada@example.com', 'li@example.com']) {
      cloneOf(world, { id: world.userId(address), region: 'global' }).hasClone = true
    }
    const [{ page: host, context, problems }, { page: guest }] = [
      await openSide({ width: 760, height: 700 }),
      await openSide(),
    ]
    await comeBack(guest, stage, { address: 'li@example.com' })
    // Init scripts run only in documents loaded after they were added, so both steps have to come
    // before the goto.
    await putIntoPhone(context, 'ios', ['mobile_native_audio', 'ios_duo_web_controls'])
    await context.addInitScript(
      'fakePhone.rovaraDir.syncDuoControls = async () => ({ active: true, web: true })',
    )
    await host.goto(stage.client.url)
    await signIn(host)
    await button(host, 'Call mode').click()
    await button(host, 'Voice clone').click()
    // A phone's link names the public site.
    const link = stage.client.url + new URL(await invite(host)).pathname
    await button(guest, 'Call mode').click()
    await button(guest, 'Join a call').click()
    await guest.getByRole('textbox', { name: 'Invitation link' }).fill(link)
    await guest.keyboard.press('Enter')
    await button(guest, 'Voice clone').click()
    await guest.getByText('Voice cloning is enabled for calls.').waitFor()
    expect(await guest.getByRole('textbox', { name: 'Your name' }).inputValue()).toBe('li')
    await askToJoin(guest, 'Li')
    await slide(host)

    const call = latestCall(stage.service)
    await expect
      .poll(() => [call.status, call.host.isCloned, call.guest.isCloned])
      .toEqual(['active', true, true])
    // Going back asks whether to end the call. After Cancel the call is still active and the
    // address is the link again, so the step back has been undone.
    await guest.goBack()
    await guest.getByRole('dialog', { name: 'End call' }).getByRole('button', { name: 'Cancel' }).click()
    expect([call.status, guest.url()]).toEqual(['active', link])
    // The mute is pressed on the rail and read from the page's own button, so the two have to
    // share one state.
    await host.locator('[data-duo-action=call-mute]').click()
    await button(host, 'Unmute').waitFor()
    await hangUp(host)
    await seeHeading(guest, 'The call has ended')
    expect(problems).toEqual([])
  },
)
