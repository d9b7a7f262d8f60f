import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { comeBackInSafari, isRealSafari, openSafari } from './support/safari'
import { openStage } from './support/stage'
import { cause } from './support/tasks'

const HOME_KEY = '\uE011'

/** Counts the players, and the clips that they have played to the end. The silence between them is no clip. */
const LISTENER = `
  Object.assign(window, { players: 0, heardClips: 0 })
  const Player = Audio
  window.Audio = function () {
    const player = new Player()
    players += 1
    player.addEventListener('ended', () => {
      if (player.src.startsWith('blob:') && !player.muted && player.volume > 0) heardClips += 1
    })
    return player
  }`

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
  // On a later visit the voice is on already: each panel has its player before the first press.
  await page.goto(`${stage.client.url}/global`)
  await page.evaluate(LISTENER)
  await expect.poll(() => page.evaluate('return players')).toBe(2)
  await page.press('Start Translation')

  await sleep(10_000)
  stage.service.world.resultFaults.length = 0
  await expect.poll(() => page.evaluate('return heardClips')).toBeGreaterThan(0)
})
