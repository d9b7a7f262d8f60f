/*
 * Lets guests on a Safari iPhone into a presentation and into a call, against a stage whose speech
 * consists of tones. In the first test a scripted client presents and speaks on command; in the
 * second a host in an ordinary browser invites the guest and answers. Both have their link before
 * Safari opens, and the call test reads the sound on the page as well as in the service.
 */
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { clientOf } from '../local/service/testing'
import { loudness } from '../local/service/sound'
import { CALL_PROBE, expectFlowing, hearVoice, invite, latestCall, slide } from './support/call'
import { comeBack } from './support/journey'
import { IPHONE, openSafari, type SafariPage, showsNewestWords } from './support/safari'
import { openStage, openVisitor, type Stage } from './support/stage'

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
  stage.service.world.settings.speech = 'tones'
})
afterEach(() => stage.close())

/** A presentation whose speaker says something only when told to. */
async function present() {
  const client = clientOf(stage.service)
  const { line, code } = await client.present(await client.signIn())
  // The speaker may be silent for long, so the line says something every second. The timer must be
  // cleared, or it would go on after the test.
  const heartbeat = setInterval(() => line.say('ping'), 1000)
  onTestFinished(() => clearInterval(heartbeat))
  return { speaker: line, link: `${stage.client.url}/global/speech-share/${code}` }
}

const seeText = (page: SafariPage, text: string) =>
  expect.poll(() => page.evaluate('return document.body.innerText')).toContain(text)

it('lets somebody on an iPhone in, whom it also offers the app', async () => {
  const { speaker, link } = await present()
  const page = await openSafari(IPHONE)
  await page.goto(link)
  await seeText(page, 'Open Rovuze App')
  await page.press('Sign in')
  await page.press('Confirm')
  await page.type('Email', 'lin@example.com')
  await page.press('Get code')
  await page.type('Verification code', LOCAL_SIGN_IN_CODE)
  await page.tick()
  await page.press('Login')
  await page.press('Open')
  await speaker.speak(8)
  await expect.poll(() => showsNewestWords(page)).toBe(true)
})

it('lets a guest talk and hear, also after a phone call has stopped the microphone', async () => {
  const { service } = stage
  const host = await openVisitor(stage)
  onTestFinished(host.close)
  await comeBack(host.page, stage)
  const link = await invite(host.page)
  const page = await openSafari(IPHONE)
  await page.goto(link)
  // Both scripts go into the loaded page and would be lost on another load. They must be in place
  // before joining, since `captures` holds only the contexts that receive a stream from then on.
  await page.evaluate(CALL_PROBE)
  await page.evaluate(`
    window.captures = []
    const create = AudioContext.prototype.createMediaStreamSource
    AudioContext.prototype.createMediaStreamSource = function (stream) {
      captures.push(this)
      return create.call(this, stream)
    }`)
  await page.type('Your name', 'Li')
  await page.press('Request to join')
  await page.tick()
  await page.press('Agree and join')
  await slide(host.page)

  const { guest } = latestCall(service)
  await hearVoice(service, () => page.evaluate('return callProbe.pitches'), 'Ava')
  await expectFlowing(guest)
  // Flowing frames could still be silent, so the newest one must also have some loudness.
  await expect.poll(() => loudness(guest.frames.at(-1)!)).toBeGreaterThan(0)

  // Suspends the recorded audio contexts, as a phone call would. Nothing is pressed afterwards:
  // the page has to get the sound flowing again by itself.
  await page.evaluate('for (const context of captures) if (context.state === "running") context.suspend()')
  await expectFlowing(guest)
})
