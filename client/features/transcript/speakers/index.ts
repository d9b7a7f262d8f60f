/** Who speaks: the names in front of paragraphs, and their correction. */
export { type RealtimeSpeakers, useRealtimeSpeakers } from './realtimeSpeakers'
export { createSpeakerOperationId, realtimeSpeakerApi } from './speakerApi'
export { SPEAKER_COLOR_PALETTE, toDisplaySpeakerColor } from './speakerColor'
export { default as SpeakerManagerPopover } from './SpeakerManagerPopover.vue'
