import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { CLIENT_DIST } from '../../tools/clientBuild'

/** The address of the script that speaks. Built files are named by their content, so it is found by that. */
export function findSpeechPlayer(): string {
  const assets = join(CLIENT_DIST, 'assets')
  const script = readdirSync(assets).find(
    (name) => name.endsWith('.js') && readFileSync(join(assets, name), 'utf8').includes('tts_attempt'),
  )
  return `**/assets/${script}`
}

/** What one clip sounded like while it played. */
export interface HeardClip {
  /** The strongest pitch, each time that something could be heard. */
  hertz: number[]
  /** `Date.now()` of the last such time. */
  lastHeardAt: number
}

/** Runs in the page, and so must bring everything along. Listens to each audio element from its own side. */
const LISTENER = `
  window.heardClips = []
  const play = HTMLMediaElement.prototype.play
  // Open from the start: a busy machine takes longer to open it than the first clip lasts.
  const context = new AudioContext()
  HTMLMediaElement.prototype.play = async function () {
    const { src } = this
    await play.call(this)
    // Sound from another origin, such as a voice's preview, can't be listened to.
    if (src.startsWith('http')) return
    const analyser = new AnalyserNode(context, { fftSize: 4096, smoothingTimeConstant: 0 })
    const source = context.createMediaStreamSource(this.captureStream())
    const levels = new Float32Array(analyser.frequencyBinCount)
    const clip = { hertz: [], lastHeardAt: 0 }
    source.connect(analyser)
    heardClips.push(clip)
    const timer = setInterval(() => {
      if (this.src !== src || this.paused) return clearInterval(timer), source.disconnect()
      analyser.getFloatFrequencyData(levels)
      const peak = Math.max(...levels)
      if (peak < -60 || this.muted || this.volume === 0) return
      clip.hertz.push((levels.indexOf(peak) * context.sampleRate) / analyser.fftSize)
      clip.lastHeardAt = Date.now()
    }, 20)
  }`

/** Call before the page is opened. Answers a function that tells the clips that were heard so far. */
export async function listenTo(page: Page): Promise<() => Promise<HeardClip[]>> {
  await page.addInitScript(LISTENER)
  return async () => (await page.evaluate<HeardClip[]>('heardClips')).filter(({ hertz }) => hertz.length > 0)
}
