/**
 * Supplies the Traditional Chinese prompt to read aloud, under onboarding.translation.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide: '請大聲朗讀本頁文字。會議即時翻譯將自動開始。',
    },
  },
}
