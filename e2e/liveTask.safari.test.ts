import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { comeBackInSafari, openSafari, type SafariPage, showsNewestWords } from './support/safari'
import { openStage, type Stage } from './support/stage'
import { cause } from './support/tasks'

const HOME_KEY = '\uE011'

let stage: Stage
let page: SafariPage
beforeEach(async () => {
  stage = await openStage()
  // Low enough for the text to reach its end soon.
  page = await openSafari({ width: 900, height: 500 })
  await comeBackInSafari(page, stage)
})
afterEach(() => stage.close())

/** Twenty sources for each that the client makes, so that half a minute shows what a meeting's hours would cost. */
const MANY_SOURCES = `
  const create = AudioContext.prototype.createMediaStreamSource
  AudioContext.prototype.createMediaStreamSource = function (stream) {
    const sources = Array.from({ length: 20 }, () => create.call(this, stream))
    for (const method of ['connect', 'disconnect']) {
      sources[0][method] = (...to) => sources.map((source) => AudioNode.prototype[method].apply(source, to))[0]
    }
    return sources[0]
  }`

it('follows live text for half a minute, and keeps nothing of the sound', async () => {
  await page.evaluate(MANY_SOURCES)
  await page.press('Start Translation')
  await expect.poll(() => showsNewestWords(page), { timeout: 60_000 }).toBe(true)
  const before = page.memoryMb()
  await sleep(30_000)
  await expect.poll(() => showsNewestWords(page)).toBe(true)
  expect(page.memoryMb() - before).toBeLessThan(80)
})

it('speaks though nobody has pressed anything for a while', async () => {
  stage.service.world.settings.speech = 'tones'
  await cause(stage.service, { results: { how: 'never', action: 'translation', times: 1000 } })
  await page.evaluate(`
    window.heard = 0
    const play = HTMLMediaElement.prototype.play
    HTMLMediaElement.prototype.play = function () {
      this.onended = () => (heard += this.muted || this.volume === 0 ? 0 : 1)
      return play.call(this)
    }`)
  await page.press('Voice playback: off')
  await page.press('Inactive')
  await page.type('Playback Delay', HOME_KEY)
  await page.press('Start Translation')
  // For longer than a press lets a page begin with sound.
  await sleep(10_000)
  stage.service.world.resultFaults.length = 0
  await expect.poll(() => page.evaluate('return heard')).toBeGreaterThan(1)
})
