import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { callsOf } from '../../local/service/call/call'
import type { CallSide } from '../../local/service/call/side'
import type { LocalService } from '../../local/service/server'
import { readMark } from '../../local/service/speech/markedTones'

/** What a page has opened and played. */
export interface CallProbe {
  /** Microphones that were ever asked for, and those that are open now. */
  microphones(): Promise<{ asked: number; open: number }>
  /** The strongest pitch of what the speech's context has played, each time that there was one. */
  pitches(): Promise<number[]>
  /** All that the page has written to its console. */
  log: string[]
}

/** Runs in the page, and so must bring everything along. */
export const CALL_PROBE = `
  window.callProbe = { tracks: [], asked: 0, pitches: [] }
  const openMicrophone = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  navigator.mediaDevices.getUserMedia = async (constraints) => {
    callProbe.asked += 1
    const stream = await openMicrophone(constraints)
    callProbe.tracks.push(...stream.getTracks())
    return stream
  }
  const connect = AudioNode.prototype.connect
  AudioNode.prototype.connect = function (target, ...rest) {
    const { context } = this
    if (target === context.destination && context.sampleRate === 24000) {
      const analyser = connect.call(this, new AnalyserNode(context, { fftSize: 2048, smoothingTimeConstant: 0 }))
      const levels = new Float32Array(analyser.frequencyBinCount)
      setInterval(() => {
        analyser.getFloatFrequencyData(levels)
        const peak = Math.max(...levels)
        if (context.state === 'running' && peak > -26) callProbe.pitches.push((levels.indexOf(peak) * 24000) / 2048)
      }, 30)
    }
    return connect.call(this, target, ...rest)
  }`

/** Call before the page is opened. */
export async function probeCall(page: Page): Promise<CallProbe> {
  const log: string[] = []
  page.on('console', (message) => log.push(message.text()))
  await page.addInitScript(CALL_PROBE)
  return {
    log,
    microphones: () =>
      page.evaluate(`({
        asked: callProbe.asked,
        open: callProbe.tracks.filter((track) => track.readyState === 'live').length,
      })`),
    pitches: () => page.evaluate('callProbe.pitches'),
  }
}

/** Waits for a sentence in this voice, and answers all that was heard in it. */
export async function hearVoice(
  { world }: LocalService,
  pitches: () => Promise<number[]>,
  voice: string,
): Promise<string> {
  const heard = async (): Promise<string> => {
    const marks = (await pitches()).map((hertz) => readMark(world, hertz))
    return [...new Set(marks.flatMap((mark) => (mark?.voice === voice ? mark.text : [])))].join('\n')
  }
  await expect.poll(heard, { timeout: 30_000 }).not.toBe('')
  return heard()
}

export async function expectFlowing(...sides: CallSide[]): Promise<void> {
  const before = sides.map(({ frames }) => frames.length)
  await expect
    .poll(() => sides.every(({ frames }, at) => frames.length > before[at]! + 5), { timeout: 30_000 })
    .toBe(true)
}

export const latestCall = (service: LocalService) => [...callsOf(service.world).values()].at(-1)!

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** From the home screen to the link, as the invitation shows it. */
export async function invite(host: Page): Promise<string> {
  await button(host, 'Call mode').click()
  await button(host, /^Start call/).click()
  const dialog = host.getByRole('dialog', { name: 'Invite someone' })
  return `http://${(await dialog.getByRole('button', { name: /\/call\// }).innerText()).trim()}`
}

export async function askToJoin(guest: Page, name: string): Promise<void> {
  await guest.getByRole('textbox', { name: 'Your name' }).fill(name)
  await button(guest, 'Request to join').click()
  await guest.getByRole('dialog', { name: 'Before you join' }).getByRole('checkbox').check()
  await button(guest, 'Agree and join').click()
}

/** Drags the knob by a part of its way, and lets it go. */
export async function slide(host: Page, part = 1): Promise<void> {
  const knob = button(host, 'Slide to answer')
  await knob.hover()
  const { x, y } = (await knob.boundingBox())!
  await host.mouse.down()
  await host.mouse.move(x + 24 + 224 * part, y + 24, { steps: 4 })
  await host.mouse.up()
}

export async function hangUp(page: Page): Promise<void> {
  await button(page, 'End call').click()
  await page
    .getByRole('dialog', { name: 'End call' })
    .getByRole('button', { name: 'End', exact: true })
    .click()
}
