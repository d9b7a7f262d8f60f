/**
 * The phone switches its input for the whole app, while the page captures. So all open streams share one
 * route; it is applied around each capture request and taken back when the last stream has ended.
 */
import { stopStream } from '../../../streams'
import { createChain } from '../chain'

const READY_CHECKS = 15
const READY_PAUSE_MS = 200

/** An input route's id; null is the phone's own choice. */
type Route = string | null

export interface InputRouteShell {
  /** With the flag the phone first waits until the page has let go of the microphone. */
  applyRoute(route: Route, waitForCaptureStop: boolean): Promise<unknown>
  isReady(route: string): Promise<boolean>
  sleep(ms: number): Promise<void>
}

export interface PhoneRouteSwitch {
  stream: MediaStream
  phoneRoute: string
  current: Route
  wanted: Route
  /** A headset may be plugged in at any time. */
  isPhoneOnlyRoute(): Promise<boolean>
}

export interface InputRouteCoordinator {
  open(route: Route, acquire: () => Promise<MediaStream>): Promise<MediaStream>
  /** Whether the open stream goes on with the wanted route, without being opened again. */
  reusePhone(change: PhoneRouteSwitch): Promise<boolean>
}

class AudioRouteError extends Error {
  override readonly name = 'AudioRouteError'
}

const hasLiveTrack = (stream: MediaStream): boolean =>
  stream.getAudioTracks().some((track) => track.readyState === 'live')

/** Stopping a track raises no event, so its `stop` tells by itself. */
function watchEnd(stream: MediaStream, onEnd: () => void): void {
  const check = (): void => {
    if (!hasLiveTrack(stream)) onEnd()
  }
  for (const track of stream.getAudioTracks()) {
    const stop = track.stop.bind(track)
    track.stop = () => {
      stop()
      check()
    }
    track.addEventListener('ended', check)
  }
  check()
}

export function createInputRouteCoordinator(shell: InputRouteShell): InputRouteCoordinator {
  const enqueue = createChain()
  const open = new Map<MediaStream, Route>()
  let isApplied = false
  let isReleasing = false

  async function resetRoute(): Promise<void> {
    await shell.applyRoute(null, true)
    isApplied = false
    isReleasing = false
  }

  async function resetQuietly(): Promise<void> {
    try {
      await resetRoute()
    } catch (error) {
      // A phone that can't switch its route must still let the next capture request through.
      console.warn('[AudioStream] the input route was not reset:', error)
      isApplied = false
      isReleasing = false
    }
  }

  function release(stream: MediaStream): void {
    if (!open.delete(stream)) return
    void enqueue(async () => {
      if (open.size > 0) return
      isReleasing = true
      await resetQuietly()
    })
  }

  async function applyRoute(route: string, stream: MediaStream): Promise<void> {
    isApplied = true
    await shell.applyRoute(route, false)
    for (let check = 0; check < READY_CHECKS && hasLiveTrack(stream); check++) {
      if (await shell.isReady(route)) return
      await shell.sleep(READY_PAUSE_MS)
    }
    throw new AudioRouteError('Microphone route did not become ready')
  }

  return {
    open: (route, acquire) =>
      enqueue(async () => {
        if ([...open.values()].some((other) => other !== route)) {
          throw new AudioRouteError('Another microphone capture is using a different route')
        }
        if (open.size === 0 && (isApplied || isReleasing)) await resetRoute()
        const stream = await acquire()
        try {
          if (route !== null) await applyRoute(route, stream)
          open.set(stream, route)
          watchEnd(stream, () => release(stream))
          return stream
        } catch (error) {
          stopStream(stream)
          if (open.size === 0 && isApplied) await resetQuietly()
          throw error
        }
      }),

    reusePhone: ({ stream, phoneRoute, current, wanted, isPhoneOnlyRoute }) =>
      enqueue(async () => {
        const isPhoneRoute = (route: Route): boolean => route === null || route === phoneRoute
        const isOwned = (): boolean =>
          open.size === 1 &&
          open.has(stream) &&
          open.get(stream) === current &&
          stream.getAudioTracks().some((track) => track.readyState === 'live' && !track.muted)
        const isUsable = async (): Promise<boolean> =>
          isOwned() && (await isPhoneOnlyRoute()) && (await shell.isReady(phoneRoute)) && isOwned()

        if (current === wanted || !isPhoneRoute(current) || !isPhoneRoute(wanted)) return false
        if (!(await isUsable())) return false
        if (wanted !== null) isApplied = true
        await shell.applyRoute(wanted, false)
        if (wanted === null) isApplied = false
        if (!(await isUsable())) return false
        open.set(stream, wanted)
        return true
      }),
  }
}
