/** Whether this build offers presentations (speech share). */
export const SPEECH_SHARE_RELEASE_DISABLED_MESSAGE = 'Presentation mode is not available in this release.'

export function isSpeechShareReleaseEnabled(): boolean {
  return true
}

/** The answer of presentation requests while the switch is off. */
export function rejectReleaseDisabled(): Promise<never> {
  return Promise.reject(new Error(SPEECH_SHARE_RELEASE_DISABLED_MESSAGE))
}
