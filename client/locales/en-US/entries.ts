/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'The audio device is not ready. Check your headset connection and try turning the microphone off and back on.',
    nativeRouteSelectionFailed:
      'Could not switch to the selected audio device. Try turning the microphone off and back on, then select the device again.',
    nativeCaptureFailed:
      'Could not start the microphone. If a call or another recording app is active, end it and try enabling the microphone again.',
    title: 'Select Audio Source',
    internalAudioDisablesPlayback: 'Checking this will disable voice playback.',
    microphoneEnabled: 'Microphone enabled',
    systemAudioFailed: 'System audio toggle failed',
    microphoneFailed: 'Microphone toggle failed',
    phoneMicrophone: 'Microphone',
    defaultSpeaker: 'Default Speaker',
    unknownDevice: 'Unknown Device',
    systemAudioPermissionDenied:
      'Unable to access computer audio. Allow audio or screen sharing, or enable the related permission in browser/system settings and try again.',
    systemAudioMacPermissionDenied:
      'Unable to access computer audio. Check in System Settings whether System Audio Only and microphone permissions are enabled.',
    systemAudioHelperMissing: 'A component needed for computer audio is missing. Please reinstall the app.',
    systemAudioSourceNotFound: 'No available system audio source found',
    systemAudioBrowserNotSupported:
      'This feature is not supported by your browser. Please use the latest version of Chrome.',
  },
  ttsConfig: {
    entryOn: 'Voice playback: on',
    entryOff: 'Voice playback: off',
  },
  voiceClone: {
    enableFailedToast: 'Voice cloning failed to start.',
    errors: {
      noAudio: 'No valid voice detected. Please check your microphone and record again.',
      createFailed: 'Voice cloning failed. Please record again and retry.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Mode selection',
    shortTranslation: 'Translation',
    shortCall: 'Call',
    shortPresentation: 'Presentation',
    modeTranslationTitle: 'Translation mode',
    modeTranslationDescription:
      'Suitable for during online and offline meetings. Listen to the conversation and provide real-time translation',
    modePresentationTitle: 'Presentation mode',
    modePresentationDescription:
      'The host speaks, and translates into one or more languages. For others to view translations and listen on their own devices',
    releaseDisabled: 'Presentation mode is not available in this release.',
    shareUnavailableHover: 'Please start a presentation mode task before clicking share.',
    joinRoomTitle: 'Join presentation panel',
    modeLockedTip: 'Presentation mode settings can only be changed before the task starts.',
    modeSwitchLockedTip: 'The task is in progress. End it before switching modes.',
    translationModeTitle: 'Translation mode',
    modeOneWay: 'One way',
    modeTwoWay: 'Two way',
    modeMultilingual: 'Multilingual',
    languageCounter: 'Languages({count}/{max}):',
    targetLanguageLimitExceeded: 'Select up to {max} target languages.',
    consumptionMultiplierLabel: 'Consumption multiplier:',
    targetRequired: 'Select at least one target language.',
    multiTargetMinRequired: 'Select at least {min} languages for Multilingual mode.',
    targetCannotBeSource: 'Cannot be the primary translation target.',
    shareLink: 'Share link',
    viewerWaitingText: 'The translation appears here as soon as the host speaks.',
    hostOpenElsewhere: 'The presentation is now open in another window.',
    hostSuspendTimeoutEnded:
      'Paused too long. The presentation share was closed automatically and the task has ended.',
  },
  callLink: {
    joinTitle: 'Join a call',
    joinLockedTip: 'End your current task or call before joining a call.',
    modeTitle: 'Call mode',
    modeDescription: 'A one-to-one translated call. Each person speaks and hears their own language.',
    modeLockedTip: "A call is in progress. You can't switch modes right now.",
  },
  aiAssistant: {
    settings: 'AI Assistant Settings',
  },
  auth: {
    signedOutElsewhere: 'You logged out in another window, so the task here has ended.',
    login: 'Login',
    pleaseLoginFirst: 'Please login first',
  },
  usage: {
    usage: 'Usage',
  },
}
