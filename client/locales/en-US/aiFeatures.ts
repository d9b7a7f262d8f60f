/**
 * Names two AI features: learning keywords and personalizing.
 */
export default {
  keywordLearning: 'AI Keyword Learning',
  personalization: 'AI Personalization',
}
