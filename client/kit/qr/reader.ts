/** Finds a QR code in a camera's picture: with the platform's detector where there is one, else pixel by pixel. */

interface QrDetector {
  detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]>
}

interface QrDetectorClass {
  new (options: { formats: string[] }): QrDetector
  getSupportedFormats(): Promise<string[]>
}

/** The text of the first code in the video's current frame, if any. */
export type QrReader = (video: HTMLVideoElement) => Promise<string | undefined>

const QR_FORMAT = 'qr_code'

/**
 * Answers null when the class is missing, doesn't list QR codes or throws while being asked, so
 * creating a reader doesn't fail because of it.
 */
async function findDetector(): Promise<QrDetector | null> {
  const Detector = (window as { BarcodeDetector?: QrDetectorClass }).BarcodeDetector
  try {
    const readsQr = Detector && (await Detector.getSupportedFormats()).includes(QR_FORMAT)
    return readsQr ? new Detector({ formats: [QR_FORMAT] }) : null
  } catch (error) {
    console.warn('[QrReader] The platform detector is not usable', error)
    return null
  }
}

/**
 * Keeps one canvas for all frames of a reader. The decoder is imported when the first frame needs
 * it, so where the platform's detector works it isn't fetched.
 */
function createPixelReader(): QrReader {
  let context: CanvasRenderingContext2D | null = null
  return async (video) => {
    const { default: decode } = await import('jsqr')
    const { videoWidth: width, videoHeight: height } = video
    context ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })
    // A video without metadata has a size of 0 by 0, and reading pixels from an empty area would
    // throw.
    if (!context || !width || !height) return undefined
    const { canvas } = context
    // Setting the size clears a canvas and allocates it anew, so this happens only when the
    // video's size has changed.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
    context.drawImage(video, 0, 0, width, height)
    const { data } = context.getImageData(0, 0, width, height)
    // Only dark codes on a light ground are tried, which spares a second pass over every frame.
    return decode(data, width, height, { inversionAttempts: 'dontInvert' })?.data
  }
}

/**
 * The detector is held per reader. Once it has thrown, it is dropped for good, and this frame and
 * later ones go to the pixel reader.
 */
export async function createQrReader(): Promise<QrReader> {
  let detector = await findDetector()
  const readPixels = createPixelReader()
  return async (video) => {
    try {
      // A detector that finds no code gives undefined, which is an answer and not a reason to read
      // the pixels too.
      if (detector) return (await detector.detect(video))[0]?.rawValue
    } catch (error) {
      console.warn('[QrReader] The platform detector failed and is given up', error)
      detector = null
    }
    return readPixels(video)
  }
}
