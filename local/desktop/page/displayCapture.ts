/**
 * Captures of the screen as the shell answers them. A browser has no sound of the whole system to give and
 * can't be answered for, so the machine's sound input stands for it, beside an empty picture.
 */
export type DisplayAnswer = 'usual' | 'refused' | { withSound: boolean }

function emptyPicture(): MediaStreamTrack[] {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: 1280, height: 720 })
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1)
  return canvas.captureStream(1).getVideoTracks()
}

export function answerDisplayCaptures(askShell: () => Promise<DisplayAnswer>): void {
  const devices: MediaDevices | undefined = navigator.mediaDevices
  if (!devices) return // a page that isn't secure captures nothing
  const usual = devices.getDisplayMedia.bind(devices)
  devices.getDisplayMedia = async (options) => {
    const answer = await askShell()
    if (answer === 'usual') return usual(options)
    if (answer === 'refused') throw new DOMException('Permission denied', 'NotAllowedError')
    const withSound = answer.withSound && Boolean(options?.audio)
    const plain = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
    const sound = withSound ? (await devices.getUserMedia({ audio: plain })).getAudioTracks() : []
    return new MediaStream([...emptyPicture(), ...sound])
  }
}
