/**
 * Holds the French prompt under `onboarding.translation.voiceGuide`, a path the lookup test needs.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide:
        'Veuillez lire à voix haute le texte de cette page. La traduction de la réunion en temps réel démarrera automatiquement.',
    },
  },
}
