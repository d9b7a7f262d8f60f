/**
 * Supplies the Simplified Chinese prompt to read aloud, under onboarding.translation.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide: '请大声朗读本页文字。会议实时翻译将自动开始。',
    },
  },
}
