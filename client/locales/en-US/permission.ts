/**
 * Explains why the microphone is needed and what to do once it is refused. The refusal has several
 * wordings because the way back differs: some point to the system settings, others to the phone's
 * settings, and goToSettings labels the way there. A stream that fails is worded apart from a
 * refusal, as changing the permission may not help then.
 */
export default {
  microphoneTitle: 'Microphone Permission Usage',
  microphoneDescription:
    'To provide you with smooth real-time translation and voice broadcast services, this application needs to obtain your microphone permission.',
  microphoneDeniedMessage:
    'Microphone permission is required for voice translation. Please enable microphone permission in system settings and try again.',
  microphonePermissionDenied:
    'User denied microphone permission request. You can go to phone settings to manually enable permission',
  microphoneStreamFailed: 'Failed to get microphone audio stream',
  microphoneDeniedTitle: 'Microphone permission denied',
  microphoneDeniedMessageApp: "Allow the microphone for this app in your phone's settings, then try again.",
  goToSettings: 'Go to settings',
  cancel: 'Cancel',
  understood: 'Got it',
}
