/**
 * Words voice cloning, from the switch and its notices to the guided recording under flow:
 * instructions, recording, learning, then a preview. The durations are plain text, so they must
 * change together with the limits they describe: recordingHint, recordingRange and
 * minDurationError share the minimum of 10 seconds, and the first two the maximum of 60, while the
 * instructions suggest 10 to 20. The privacy, training and abuse texts are statements to the user,
 * so rewording them changes what is promised or asked. The Spanish entries repeat
 * enableFailedToast and errors under the same paths, so a renamed key must be renamed there too.
 */
export default {
  entry: 'Voice clone',
  unsupported: 'This language currently does not support speech synthesis.',
  tooltipDescription:
    'Start the translation task. After speaking for 10 to 20 seconds, the voice broadcast will automatically be replaced by your own voice.',
  private: 'Your data remains private',
  privateTooltip:
    'Your voice data is used only to create and deliver your voice clone experience. It is stored securely, kept private, and is not shared with other users.',
  noTraining: 'Not for AI training',
  noTrainingTooltip:
    'Your voice recordings and cloned voice are not used to train AI models. They are used only to provide this feature for you.',
  enabledToast: 'Voice cloning is enabled.',
  enableFailedToast: 'Voice cloning failed to start.',
  disableFailedToast: 'Voice cloning failed to disable.',
  playbackFailedFallbackToast:
    'Voice clone playback failed. Voice clone has been turned off and switched back to the original voice.',
  reEnrollmentRequiredToast: 'Voice cloning has been upgraded. Please record your voice again to continue.',
  resetTooltipTitle: 'Reset Voice clone',
  resetTooltipDescription:
    'Reset the cloned voice. After activation, it will learn and replicate your voice again',
  resetModalTitle: 'Reset voice',
  resetModalDescription:
    'Reset the cloned voice. After activation, it will learn and replicate your voice again',
  cancel: 'Cancel',
  resetConfirm: 'Reset',
  resetFailedToast: 'Voice cloning failed to reset.',
  errors: {
    noAudio: 'No valid voice detected. Please check your microphone and record again.',
    createFailed: 'Voice cloning failed. Please record again and retry.',
  },
  flow: {
    instructionsTitle: 'Voice clone instructions',
    instructionsDescription:
      'You need to record a voice clip of about 10 to 20 seconds. Vavuze ZI will learn from it to replicate your voice. Please record in a quiet environment and ensure there is only one voice.',
    abuseProhibited: 'Abuse prohibited',
    abuseTooltip:
      'By using the voice cloning service, you confirm that you have obtained proper authorization from the voice owner. Do not use this feature for fraud, impersonation, harassment, misleading content, infringement, or any illegal abusive purpose.',
    recordTitle: 'Record Voice',
    readText: 'Read text',
    idleHint: 'Click to start recording, read the text above aloud, then click Next.',
    minDurationError: 'Please record an audio clip longer than 10 seconds first.',
    audioTooShort: 'Audio is too short.',
    learningTitle: 'Learning voice',
    learningDescription:
      'Please wait 10-20 seconds, Vavuze ZI is learning your voice and keeping it encrypted',
    learningStepLearning: 'Learning...',
    learningStepAnalyzing: 'Analyzing...',
    learningStepCloning: 'Cloning...',
    learningStepBuilding: 'Building...',
    discardLearning: 'Discard',
    readyTitle: 'Voice cloning is ready',
    samplePhrase: 'Sample phrase',
    clonePreviewLoading: 'Generating clone preview...',
    clonePreviewFailed: 'Failed to generate clone preview. Please try again later.',
    rerecord: 'Re-record',
    recordingHint: 'Record at least 10 and at most 60 seconds.',
    reviewHint: 'Listen to your recording, then continue or record again.',
    recordingRange: '10 to 60 seconds',
    startRecording: 'Start recording',
    stopRecording: 'Stop recording',
    discardRecording: 'Discard recording',
    reRecordHint: 'Not satisfied? Record again.',
    readyBanner: 'Your cloned voice is ready to use.',
    playingClickToStop: 'Playing. Click to stop.',
    readyAutoPlayOnce: 'The sample is played once automatically.',
    previewPlayback: 'Play preview',
  },
  modalTitle: 'Voice clone',
  modalDescription:
    'Speak for 10 to 20 seconds after the task starts, and the broadcast will switch to your own voice.',
  confirm: 'Confirm',
  disabledToast: 'Voice cloning is disabled.',
}
