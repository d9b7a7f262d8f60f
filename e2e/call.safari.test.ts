/*
 * Plays a call between a host on the stage and a guest in Safari, then suspends the guest's audio
 * contexts and expects the guest's frames to go on reaching the service. The probe and the
 * interruption are scripts evaluated in the guest's loaded page, so they have to come after the
 * goto and before joining.
 */
import { expect, it, onTestFinished } from 'vitest'
import { loudness } from '../local/service/sound'
import { CALL_PROBE, expectFlowing, hearVoice, invite, latestCall, slide } from './support/call'
import { comeBack } from './support/journey'
import { IPHONE, isRealSafari, openSafari } from './support/safari'
import { openStage, openVisitor } from './support/stage'

/** Lets a test stop what listens to the microphone, as an iPhone does for a phone call. */
const INTERRUPTION = `
  const contexts = new Set()
  const create = AudioContext.prototype.createMediaStreamSource
  AudioContext.prototype.createMediaStreamSource = function (stream) {
    contexts.add(this)
    return create.call(this, stream)
  }
  window.interrupt = () => contexts.forEach((context) => context.state === 'running' && context.suspend())`

it.skipIf(isRealSafari)('lets a guest talk and hear, and talk on after a phone call', async () => {
  const stage = await openStage()
  onTestFinished(stage.close)
  const { service } = stage
  service.world.settings.speech = 'tones'
  const host = await openVisitor(stage)
  onTestFinished(host.close)
  await comeBack(host.page, stage)
  const link = await invite(host.page)

  const page = await openSafari(IPHONE)
  await page.goto(link)
  await page.evaluate(CALL_PROBE)
  // A context that made its microphone source before this patch would be missing from the set, and
  // interrupt() would leave it running.
  await page.evaluate(INTERRUPTION)
  await page.type('Your name', 'Li')
  await page.press('Request to join')
  await page.tick()
  await page.press('Agree and join')
  await slide(host.page)

  const { guest } = latestCall(service)
  await hearVoice(service, () => page.evaluate('return callProbe.pitches'), 'Ava')
  // Sound above zero shows that the microphone was heard before it is interrupted.
  await expect.poll(() => loudness(guest.frames.at(-1)!)).toBeGreaterThan(0)
  await page.evaluate('interrupt()')
  await expectFlowing(guest)
})
