/**
 * Holds the Japanese reading prompt, which must keep the shared key path.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide: 'このページの文章を声に出して読んでください。会議のリアルタイム翻訳が自動的に始まります。',
    },
  },
}
