/**
 * Button texts for a translation's course, names for the audio inputs, and two echo warnings. The
 * first is about two sides playing voice at once; the longer one is about automatic source
 * detection, where played-back speech can be recognized again.
 */
export default {
  startTranslation: 'Start Translation',
  pauseTranslation: 'Pause Translation',
  resumeTranslation: 'Resume Translation',
  stopTranslation: 'End Translation',
  clickToStartTip: 'Click to start real-time translation',
  mixedAudio: 'Mixed',
  phoneInternalAudio: 'Internal',
  microphone: 'Microphone',
  computerAudio: 'Computer',
  audioSource: 'audio src',
  audioInitFailed: 'Failed to initialize audio, please check device permissions',
  echoWarning: 'To avoid echo issues, please turn off one side of voice broadcast',
  autoSourceEchoWarning:
    'Auto source detection is enabled. Computer audio may be recognized again from playback. Use headphones, set a fixed source language, or turn off computer audio/playback.',
  volume: 'Volume',
}
