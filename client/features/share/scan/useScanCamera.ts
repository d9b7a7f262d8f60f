/** The camera of the scan page: on only while the page is in sight, and looked through four times a second. */
import { useEventListener } from '@vueuse/core'
import { onMounted, onScopeDispose, type Ref, ref } from 'vue'
import { PHONE_PLUGIN, type PhoneAppPlugin, phonePlugin } from '@/core/platform'
import { createQrReader, type QrReader } from '@/kit/qr'
import { toast } from '@/kit/toast'
import { t } from '@/locales'

const DETECTION_INTERVAL_MS = 250

export interface ScanCameraOptions {
  video: Readonly<Ref<HTMLVideoElement | null>>
  onText(text: string): void
}

type Torch = { torch?: boolean }

const logFailure = (what: string) => (error: unknown) => console.warn(`[ScanQr] ${what} failed`, error)

function stopTracks(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/**
 * Call it during a component's setup, since it starts on mounting and cleans up with the scope.
 * `keepAlive` opens the camera and `watchPicture` passes on what it reads; hiding the page or
 * leaving the app calls `stop`. Each start remembers its `generation` and checks it after waiting,
 * so a stopped start can't bring the camera back.
 */
export function useScanCamera({ video, onText }: ScanCameraOptions) {
  const isRunning = ref(false)
  const hasFailed = ref(false)
  const hasTorch = ref(false)
  const isTorchOn = ref(false)
  let stream: MediaStream | null = null
  let timer: ReturnType<typeof setInterval> | undefined
  /** Raised by every stop: a camera that answers after it is switched off again. */
  let generation = 0
  let isStarting = false

  const track = (): MediaStreamTrack | undefined => stream?.getVideoTracks()[0]

  function stop(): void {
    generation += 1
    clearInterval(timer)
    stopTracks(stream)
    stream = null
    isStarting = isRunning.value = hasTorch.value = isTorchOn.value = false
    if (video.value) video.value.srcObject = null
  }

  // A reading may outlast the interval: if it takes 600 ms, the ticks at 250 and 500 ms after it
  // began are skipped. A failed one is logged and counts as no text. The same code is reported
  // again at each reading until the camera stops.
  function watchPicture(read: QrReader, element: HTMLVideoElement, isCurrent: () => boolean): void {
    let isReading = false
    timer = setInterval(async () => {
      // Safari may report no more than this for a camera.
      if (isReading || element.readyState < element.HAVE_FUTURE_DATA) return
      isReading = true
      const text = await read(element).catch(logFailure('A detection'))
      isReading = false
      if (text && isCurrent()) onText(text)
    }, DETECTION_INTERVAL_MS)
  }

  async function open(isCurrent: () => boolean): Promise<void> {
    const opened = await navigator.mediaDevices.getUserMedia({
      video: { facingMode: { ideal: 'environment' } },
    })
    // This stream was never stored, so `stop` couldn't reach it, and its camera would stay on.
    if (!isCurrent()) return stopTracks(opened)
    stream = opened
    const element = video.value
    if (!element) throw new Error('Video element is not ready')
    element.srcObject = opened
    const [read] = await Promise.all([createQrReader(), element.play()])
    // Here `stop` has already ended the stored stream; only the timer must not be started any
    // more.
    if (!isCurrent()) return
    hasTorch.value = (track()?.getCapabilities?.() as Torch | undefined)?.torch === true
    watchPicture(read, element, isCurrent)
    isStarting = false
    isRunning.value = true
  }

  /** Starts the camera, unless it runs or nobody would see it. */
  async function keepAlive(): Promise<void> {
    // Asks the track and not `isRunning`, so a camera that the system has ended is started anew.
    if (document.hidden || isStarting || track()?.readyState === 'live') return
    // Has to come before `own` is taken, because it raises the generation itself.
    stop()
    const own = generation
    isStarting = true
    hasFailed.value = false
    try {
      await open(() => own === generation)
    } catch (error) {
      // The start was given up meanwhile, so its failure must neither stop a newer one nor warn
      // the user.
      if (own !== generation) return
      logFailure('The start of the camera')(error)
      stop()
      hasFailed.value = true
      toast.warning(t('scanQr.cameraUnavailable'))
    }
  }

  async function toggleTorch(): Promise<void> {
    const [camera, torch] = [track(), !isTorchOn.value]
    try {
      await camera?.applyConstraints({ advanced: [{ torch } as MediaTrackConstraintSet] })
      // The camera may have been stopped or replaced during the wait, and the new one's torch is
      // off.
      if (camera && camera === track()) isTorchOn.value = torch
    } catch (error) {
      logFailure('The torch')(error)
    }
  }

  // The app's listener is removed only after a wait, so an event can still arrive when the page is
  // gone; it must not switch the camera on.
  let isOver = false
  function follow(isInSight: boolean): void {
    if (isInSight && !isOver) void keepAlive()
    else stop()
  }

  const appListener = phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app)?.addListener(
    'appStateChange',
    ({ isActive }) => follow(isActive),
  )
  // Without the plugin this resolves to undefined, and there is nothing to remove at the end.
  const listening = Promise.resolve(appListener).catch(logFailure('Following the app'))
  useEventListener(document, 'visibilitychange', () => follow(!document.hidden))
  onMounted(keepAlive)
  onScopeDispose(() => {
    isOver = true
    stop()
    listening.then((handle) => handle?.remove()).catch(logFailure('Leaving the app’s events'))
  })

  return { isRunning, hasFailed, hasTorch, isTorchOn, keepAlive, stop, toggleTorch }
}
