/** What the first and the last page of both flows say of the product. */
import type { IconName } from '@/kit'
import type { MessageKey } from '@/locales'

export interface CompletionAward {
  title: string
  subtitle: string
}

export interface CompletionBenefit {
  key: string
  icon: IconName
  labelKey: MessageKey
}

/**
 * The `const` type parameter keeps the literal key, so `feature('ai', 'assistant')` has a title
 * key of the type `onboarding.feature.aiTitle` instead of a plain string, and it can stand where a
 * `MessageKey` is required.
 */
const feature = <const Key extends 'translation' | 'devices' | 'ai' | 'privacy'>(
  key: Key,
  icon: IconName,
) => ({
  key,
  icon,
  titleKey: `onboarding.feature.${key}Title` as const,
  descriptionKey: `onboarding.feature.${key}Description` as const,
})

export const INTRO_FEATURES = [
  feature('translation', 'translate'),
  feature('devices', 'computer'),
  feature('ai', 'assistant'),
  feature('privacy', 'shield'),
]

/**
 * The title of a feature serves as its label here, so an entry added to `INTRO_FEATURES` also
 * appears in this list, after `saveKeywords`.
 */
export const COMPLETION_BENEFITS: readonly CompletionBenefit[] = [
  { key: 'saveKeywords', icon: 'star', labelKey: 'onboarding.complete.saveKeywords' },
  ...INTRO_FEATURES.map(({ key, icon, titleKey }) => ({ key, icon, labelKey: titleKey })),
]

/**
 * Texts are looked up during the call, so a change of language needs a new call.
 */
export const buildCompletionAwards = (t: (key: MessageKey) => string): CompletionAward[] => [
  { title: t('onboarding.complete.aiModel'), subtitle: t('onboarding.complete.optimization') },
  { title: '4.7/5', subtitle: 'AppStore' },
  ...['SOC 2 Type II', 'GDPR', 'ISO 27001', 'HIPAA'].map((title) => ({
    title,
    subtitle: t('onboarding.complete.compliant'),
  })),
]
