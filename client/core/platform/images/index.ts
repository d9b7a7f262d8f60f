/**
 * Small pictures that several screens show, built into the client. All but the logo are drawn in one
 * colour: as a mask they take any.
 */
export { default as settingsIcon } from './ic_setting.svg?inline'
export { default as logoWithName } from './logo_with_name.png?inline'
/** The same for a dark ground. */
export { default as logoWithNameDark } from './logo_with_name_dark.png?inline'
export { default as mixedView } from './mixed.svg?inline'
export { default as originalOnlyView } from './original_only.svg?inline'
export { default as translationOnlyView } from './translation_only.svg?inline'
export { default as voicePreviewPlay } from './voice_preview_play.png?inline'
export { default as voicePreviewPlaying } from './voice_preview_playing.png?inline'
