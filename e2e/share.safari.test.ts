/*
 * Follows one viewer in Safari from a shared link through the sign-in to the newest translation.
 * The speaker is a client without a browser, and what it says is compared through the service's
 * transcript.
 */
import { expect, it, onTestFinished } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { clientOf } from '../local/service/testing'
import { IPHONE, isRealSafari, openSafari, readPage, showsNewestWords } from './support/safari'
import { openStage } from './support/stage'

it('lets a viewer in on an iPhone, where the app is offered too', async () => {
  const stage = await openStage()
  onTestFinished(stage.close)
  const { signIn, present } = clientOf(stage.service)
  const { line: speaker, code } = await present(await signIn())
  // The speaker says nothing until the viewer is in, so a ping every second fills the time that
  // the sign-in takes.
  const heartbeat = setInterval(() => speaker.say('ping'), 1000)
  onTestFinished(() => clearInterval(heartbeat))

  const page = await openSafari(IPHONE)
  await page.goto(`${stage.client.url}/global/speech-share/${code}`)
  // The offer of the app is expected only where isRealSafari is false.
  if (!isRealSafari) await expect.poll(() => readPage(page)).toContain('Open Rovuze App')
  await page.press('Sign in')
  await page.press('Confirm')
  await page.type('Email', 'lin@example.com')
  await page.press('Get code')
  await page.type('Verification code', LOCAL_SIGN_IN_CODE)
  await page.tick()
  await page.press('Login')
  await page.press('Open')
  await speaker.speak(8)
  // Looked up after speaking, so that the page is compared with the last sentence.
  const { translations } = stage.service.world.tasks.get(1001)!.transcript.latest!
  await expect.poll(() => readPage(page)).toContain(translations.get('de'))
  await expect.poll(() => showsNewestWords(page)).toBe(true)
})
