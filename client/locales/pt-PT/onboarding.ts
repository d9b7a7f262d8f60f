/**
 * Supplies the Portuguese prompt to read aloud, nested under onboarding.translation.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide:
        'Leia em voz alta o texto desta página. A tradução da reunião em tempo real começará automaticamente.',
    },
  },
}
