/** QR codes: making the image of a link, handing that image on, and reading one with a camera. */
export { createQrDataUrl } from './encode'
export { createQrReader, type QrReader } from './reader'
export { useQrImage } from './useQrImage'
export { type QrCopyResult, type QrDownloadResult, useQrImageActions } from './useQrImageActions'
