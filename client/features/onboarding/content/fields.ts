/** The fields of work to choose from. Their labels are the messages `onboarding.field.<id>`. */
export const ONBOARDING_FIELDS = [
  'technology',
  'healthcare',
  'legal',
  'business',
  'finance',
  'accounting',
  'insurance',
  'education',
  'languageProfessionals',
  'everyday',
] as const
export type OnboardingField = (typeof ONBOARDING_FIELDS)[number]

export const isOnboardingField = (value: unknown): value is OnboardingField =>
  ONBOARDING_FIELDS.some((field) => field === value)

/** Everyday talk has no terms of its own. */
export const fieldHasKeywords = (field: string): boolean => field !== '' && field !== 'everyday'
