/**
 * Covers interrupted input, blocked playback, switching devices and computer audio that stays
 * silent. The suggestions are grouped by what is being captured, since a tab, a window and a whole
 * screen need different checks, and the unknown group holds general ones. Names such as
 * checkVolume recur between groups with different wording, so a lookup needs the whole path, as in
 * suggestions.unknown.checkVolume. The conflict message says that the task is paused and asks the
 * user to resume it, so it holds only where the task really has been paused. {device} is to be
 * filled with a device's name.
 */
export default {
  interruptionRecovering: 'Audio interrupted. Recovering…',
  conflictTitle: 'Audio input interrupted',
  conflictMessage:
    'Another app is using the microphone, or a call has interrupted it. Your task is paused. End the call or close the other app, then resume the task.',
  playPermissionTitle: 'Your browser cannot automatically play audio, manual authorization is required',
  startPlay: 'Start Playing',
  understood: 'Got it',
  systemAudioDetectionFailedTitle: 'No Computer Audio Input Detected',
  systemAudioDetectionFailedDescription: 'Please perform the following checks:',
  reportSystemAudioNoCapture: 'I am playing audio, submit diagnostics',
  systemAudioDiagnosticSubmitted: 'Diagnostics submitted',
  openSystemAudioPermissionSettings: 'Open system audio permission settings',
  openSystemAudioPermissionSettingsFailed:
    'Could not open the system settings. Please open Privacy & Security in System Settings yourself.',
  suggestions: {
    desktopDesktop: {
      checkAudio: 'Check if your computer is playing audio',
      checkVolume: 'Check if system volume is too low',
      checkSettings: 'Check if the correct playback device is selected in "Settings → Sound → Output"',
    },
    macSystemAudioPermission: {
      checkPermission:
        'Check whether Vavuze ZI is enabled under macOS Privacy & Security → System Audio Recording Only',
    },
    webTab: {
      checkTabAudio: 'Check if the current tab is playing audio',
      checkTabVolume: "Check if the tab's volume is muted",
      checkTabSelection: 'Check if you selected the wrong tab (please reselect a tab with audio playing)',
    },
    webWindow: {
      checkWindowAudio: 'Check if the selected window is playing audio',
      checkWindowVolume: 'Check the volume settings of the application in the window',
      checkWindowSelection:
        'Check if you selected the wrong window (please reselect a window with audio playing)',
    },
    webScreen: {
      checkScreenAudio: 'Check if any application on the screen is playing audio',
      checkAppVolume: 'Check the volume settings of the playing application',
      checkScreenSettings: 'Check the playback device settings in "Settings → Sound → Output"',
    },
    unknown: {
      checkConfig: 'Check if audio device configuration is correct',
      checkVolume: 'Check system volume settings',
      reselect: 'Reselect audio source',
    },
  },
  switchedToDevice: 'Switched to {device}',
  switchFailed: 'Failed to switch audio device',
}
