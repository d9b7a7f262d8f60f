import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { comeBackInSafari, isRealSafari, openSafari, PATIENCE } from './support/safari'
import { openStage } from './support/stage'
import { cause } from './support/tasks'

const HOME_KEY = '\uE011'

/** Counts the clips that were heard to their end. The silence between them is no clip. */
const LISTENER = `
  window.heardClips = 0
  const play = HTMLMediaElement.prototype.play
  HTMLMediaElement.prototype.play = function () {
    this.onended = () => (heardClips += this.src.startsWith('blob:') && !this.muted && this.volume > 0 ? 1 : 0)
    return play.call(this)
  }`

/** For how long the page has fetched nothing. */
const QUIET_MS = `
  return performance.now() - Math.max(...performance.getEntriesByType('resource').map((one) => one.responseEnd))`

it.skipIf(isRealSafari)('speaks though nobody has pressed anything for ten seconds', async () => {
  const stage = await openStage()
  onTestFinished(stage.close)
  stage.service.world.settings.speech = 'tones'
  await cause(stage.service, { results: { how: 'never', action: 'translation', times: 1000 } })
  const page = await openSafari()
  await comeBackInSafari(page, stage)
  await page.press('Voice playback: off')
  await page.press('Inactive')
  // The stand-in never stops talking, so the voice must not wait for a silence.
  await page.type('Playback Delay', HOME_KEY)
  // On a later visit the voice is on already: its player is there before the first press.
  await page.goto(`${stage.client.url}/global`)
  await page.evaluate(LISTENER)
  await expect.poll(() => page.evaluate(QUIET_MS), PATIENCE).toBeGreaterThan(2000)
  await page.press('Start Translation')

  await sleep(10_000)
  stage.service.world.resultFaults.length = 0
  await expect.poll(() => page.evaluate('return heardClips'), PATIENCE).toBeGreaterThan(0)
})
