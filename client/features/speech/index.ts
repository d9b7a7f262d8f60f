/** Spoken translations: the players, the voices on offer, the cloned voice, and their controls. */
export { VoiceCloneFlowDialog, VoiceCloneResetDialog } from './clone/dialogs'
export { ensureSpeechLoaded, loadTtsSound } from './load'
export type { NativeTtsPlayer } from './output/types'
export { refreshSpeechShareTtsCatalog } from './serverConfig/speechShareCatalog'
export {
  getSpeechShareTtsVoices,
  isSpeechShareTargetPlayable,
  resolveSpeechShareTtsVoice,
  speechShareTargetSupportsClone,
  type SpeechShareVoiceOption,
} from './serverConfig/speechShareVoices'
export { loadTtsConfigDialog, TtsLocalPlaybackControls, VoiceList } from './settings/lazy'
export { voiceLabel } from './settings/voices'
