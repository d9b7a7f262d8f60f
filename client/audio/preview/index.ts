/** Plays the short samples of voices. */

export { createPreviewAudio, type PreviewAudio } from './previewAudio'
