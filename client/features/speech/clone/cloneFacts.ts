/** What users are promised about their voice. */
export const PRIVACY_FACTS = [
  { icon: 'shield', label: 'voiceClone.private', explanation: 'voiceClone.privateTooltip' },
  { icon: 'assistant-off', label: 'voiceClone.noTraining', explanation: 'voiceClone.noTrainingTooltip' },
] as const
