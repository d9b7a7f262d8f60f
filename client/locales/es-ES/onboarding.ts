/**
 * Translates the guide's reading prompt, nested under its group name onboarding.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide:
        'Lea en voz alta el texto de esta página. La traducción de la reunión en tiempo real comenzará automáticamente.',
    },
  },
}
