/** Presentations: one speaks, and an audience reads and hears it, each in their own language. */
export { default as SpeechShareJoinRoomDialog } from './join/SpeechShareJoinRoomDialog.vue'
export { isQrScanOffered, useSpeechShareQrScanner } from './scan/useSpeechShareQrScanner'
