/*
 * Puts a test in charge of the page's microphone and screen sharing by wrapping `getUserMedia` and
 * replacing `getDisplayMedia`. An init script leaves its state on `window`, and the object that
 * `scriptDevices` returns changes or reads that state through `page.evaluate`. Functions sent into
 * the page are serialised, so they can use only their arguments and the page's own globals. Tracks
 * are remembered as they are handed out, which lets a later unplugging or stop end them.
 */
import type { Page } from 'playwright-core'

/** What a person does to the devices of a machine, which no browser flag can play. */
export interface ScriptedDevices {
  unplugMicrophone(): Promise<void>
  plugMicrophoneIn(): Promise<void>
  /** Waits until a share picker is open. What is shared is silent. */
  answerPicker(answer: 'share' | 'cancel'): Promise<void>
  stopSharing(): Promise<void>
  countPickers(): Promise<number>
}

interface DeviceScript {
  isPluggedIn: boolean
  pickers: number
  /**
   * Set only while a picker is open, and so also the sign that one is.
   */
  answerPicker?: (answer: 'share' | 'cancel') => void
  end(kind: 'microphone' | 'share'): void
}

declare const deviceScript: DeviceScript

/** Runs in the page, before the client. */
function installDeviceScript(): void {
  const media = navigator.mediaDevices
  // Bound before the replacement below, because the native method throws when called without its
  // receiver.
  const openMicrophone = media.getUserMedia.bind(media)
  const tracks = { microphone: [] as MediaStreamTrack[], share: [] as MediaStreamTrack[] }
  const script: DeviceScript = {
    isPluggedIn: true,
    pickers: 0,
    end(kind) {
      // `splice(0)` empties the list, so a track is ended only once. `stop()` fires no `ended`
      // event by itself, hence the dispatch.
      for (const track of tracks[kind].splice(0)) {
        track.stop()
        track.dispatchEvent(new Event('ended'))
      }
    },
  }
  media.getUserMedia = async (constraints) => {
    if (!script.isPluggedIn) throw new DOMException('Requested device not found', 'NotFoundError')
    const stream = await openMicrophone(constraints)
    tracks.microphone.push(...stream.getTracks())
    return stream
  }
  media.getDisplayMedia = async () => {
    script.pickers += 1
    const answer = await new Promise((resolve) => (script.answerPicker = resolve))
    delete script.answerPicker
    if (answer === 'cancel') throw new DOMException('Permission denied by user', 'NotAllowedError')
    // Nothing is connected to this node, so the stream has one silent audio track and no video.
    const { stream } = new AudioContext().createMediaStreamDestination()
    tracks.share.push(...stream.getTracks())
    return stream
  }
  Object.assign(window, { deviceScript: script })
}

/** Call it before the page is loaded. */
export async function scriptDevices(page: Page): Promise<ScriptedDevices> {
  await page.addInitScript(installDeviceScript)
  const plug = (isPluggedIn: boolean): Promise<void> =>
    page.evaluate((isIn) => {
      deviceScript.isPluggedIn = isIn
      if (!isIn) deviceScript.end('microphone')
      // Sent after the state has changed, so that a listener which asks for a microphone at once
      // meets the new state.
      navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
    }, isPluggedIn)
  return {
    unplugMicrophone: () => plug(false),
    plugMicrophoneIn: () => plug(true),
    answerPicker: (answer) =>
      page.evaluate(async (given) => {
        while (!deviceScript.answerPicker) await new Promise((resolve) => setTimeout(resolve, 20))
        deviceScript.answerPicker(given)
      }, answer),
    stopSharing: () => page.evaluate(() => deviceScript.end('share')),
    countPickers: () => page.evaluate(() => deviceScript.pickers),
  }
}
