/**
 * One German prompt, nested so that flattening yields the key onboarding.translation.voiceGuide.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide:
        'Bitte lesen Sie den Text auf dieser Seite laut vor. Die Echtzeitübersetzung des Meetings startet automatisch.',
    },
  },
}
