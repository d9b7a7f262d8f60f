/**
 * Holds the Korean reading prompt, found by its dotted path.
 */
export default {
  onboarding: {
    translation: {
      voiceGuide: '이 페이지의 글을 소리 내어 읽어 주세요. 회의 실시간 번역이 자동으로 시작됩니다.',
    },
  },
}
