/**
 * Holds the Italian reading prompt; the nested names form its lookup key.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide:
        'Legga ad alta voce il testo di questa pagina. La traduzione della riunione in tempo reale inizierà automaticamente.',
    },
  },
}
