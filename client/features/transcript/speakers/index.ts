/** Who speaks: the names in front of paragraphs, and their correction. */

export { toDisplaySpeakerColor } from './speakerColor'
export { default as SpeakerManagerPopover } from './SpeakerManagerPopover.vue'
