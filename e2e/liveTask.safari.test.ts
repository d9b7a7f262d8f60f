import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { comeBackInSafari, isRealSafari, openSafari, showsNewestWords } from './support/safari'
import { openStage } from './support/stage'

/**
 * Twenty sources for each that the client makes: half a minute then shows what hours would keep of the sound.
 * That's over 100 MB; the text itself takes up to 40.
 */
const MORE_SOURCES = `
  const create = AudioContext.prototype.createMediaStreamSource
  AudioContext.prototype.createMediaStreamSource = function (stream) {
    const sources = Array.from({ length: 20 }, () => create.call(this, stream))
    for (const method of ['connect', 'disconnect']) {
      sources[0][method] = (...to) => sources.map((source) => AudioNode.prototype[method].apply(source, to))[0]
    }
    return sources[0]
  }`
const MOST_GROWTH_MB = 80

it.skipIf(isRealSafari)('follows live text for half a minute, and keeps nothing of the sound', async () => {
  const stage = await openStage()
  onTestFinished(stage.close)
  // So low that the text soon reaches its end.
  const page = await openSafari({ width: 900, height: 500 })
  await comeBackInSafari(page, stage)
  await page.evaluate(MORE_SOURCES)
  await page.press('Start Translation')
  await expect.poll(() => showsNewestWords(page)).toBe(true)

  const before = page.memoryMb()
  await sleep(30_000)
  expect(page.memoryMb() - before).toBeLessThan(MOST_GROWTH_MB)
  await expect.poll(() => showsNewestWords(page)).toBe(true)
})
