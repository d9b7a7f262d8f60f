/** Which languages and pairs the onboarding offers. Chinese is one language there, with a choice of script. */
import {
  getCatalogLanguages,
  getPairModelCandidates,
  normalizeTraditionalChineseCode,
} from '@/realtime/catalogue'
import { getLanguageName } from '@/features/transcript'

export type { ChineseScript } from '@/features/transcript'
export type PairSide = 'source' | 'target'
export type LanguagePair = Record<PairSide, string>

const CHINESE_VARIANT = /^(?:yue$|zh(?:[-_]|han[ts]))/i

export const getOnboardingLanguages = (): string[] =>
  getCatalogLanguages('pair').filter((code) => !CHINESE_VARIANT.test(code))

export const isValidOnboardingPair = (source: string, target: string): boolean =>
  source !== target && getPairModelCandidates(source, target).length > 0

/** Picking the target as source swaps the two. */
export function pairAfterPick(side: PairSide, code: string, source: string, target: string): LanguagePair {
  if (side === 'target') return { source, target: code }
  return { source: code, target: code === target ? source : target }
}

/** The target, or a default in its place where it equals the source. */
export function distinctTarget(source: string, target: string): string {
  if (source !== target) return target
  return source === 'ja' ? 'en' : 'ja'
}

export const isTraditionalChineseAlias = (code: unknown): boolean =>
  typeof code === 'string' && /^zh[-_]?(?:hant|tw|hk)$/i.test(code)

export const languageName = (code: string): string => getLanguageName(normalizeTraditionalChineseCode(code))
