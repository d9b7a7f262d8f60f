/**
 * Words the state of voice playback and what can be done about it. {count} is a number of
 * sentences: a count of 12 gives "Playback is 12 sentences behind", next to the offer to jump to
 * the latest. A fallback voice has its own notice because playback goes on but may sound
 * different, unlike the text for playback being unavailable.
 */
export default {
  interruptBroadcast: 'Interrupt broadcast',
  broadcasting: 'Broadcasting...',
  playbackTemporarilyUnavailable:
    'TTS playback is temporarily unavailable. Please try again later or choose a different voice.',
  backlogJumpPrompt: 'Playback is {count} sentences behind',
  backlogJumpAction: 'Jump to latest',
  providerFallbackApplied:
    'The current voice service is temporarily unavailable. A backup voice is being used and may sound different.',
  queueLength: '{count} sentences waiting',
  paused: 'Paused',
  resume: 'Resume',
}
