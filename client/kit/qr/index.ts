/** QR codes: making the image of a link, handing that image on, and reading one with a camera. */

export { createQrReader, type QrReader } from './reader'
export { useQrImage } from './useQrImage'
export { useQrImageActions } from './useQrImageActions'
