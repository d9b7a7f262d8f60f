/*
 * Lists the source languages in sorted order and, for a given source, the targets that form a
 * valid pair with it.
 */
import { sortLanguageOptions } from '@/realtime/catalogue'
import { getOnboardingLanguages, isValidOnboardingPair } from './languages'

export const offeredSources = (): string[] =>
  sortLanguageOptions(getOnboardingLanguages()).map(({ value }) => value)

export const offeredTargets = (source: string): string[] =>
  offeredSources().filter((code) => isValidOnboardingPair(source, code))
