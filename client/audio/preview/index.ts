/** Plays the short samples of voices. */
export { bytesToBase64 } from './download'
export { createPreviewAudio, NativePreviewAudio, type PreviewAudio } from './previewAudio'
