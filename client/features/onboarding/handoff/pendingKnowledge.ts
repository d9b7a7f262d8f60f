/** Keywords and context that were reviewed before the sign-in, and how far their import has come. */
import * as v from 'valibot'
import { optional } from '@shared/service/contract'
import { readLocalText, readStored, removeLocalText, writeLocalMark } from '@/core/platform'
import { dedupeOnboardingKeywords, mergeOnboardingContextText } from '../knowledge/dedupe'
import type { OnboardingKnowledge } from '../knowledge/keywords'
import { ONBOARDING_KEY } from '../storageKeys'

export type PendingOnboardingKnowledge = OnboardingKnowledge
export type OnboardingEntry = 'new-account' | 'existing-account' | 'signed-in'
/**
 * `knowledge`: the import is to be offered. `sync`: it is saved, and the local settings are to be refreshed.
 * `source`: the survey is next. `deferred`: it waits for the next sign-in.
 */
export type OnboardingPostLoginStep = 'knowledge' | 'sync' | 'source' | 'deferred'
type UserId = string | number

const { PENDING_KNOWLEDGE, POST_LOGIN_STEP, POST_LOGIN_OWNER, ENTRY } = ONBOARDING_KEY
const storedKnowledge = v.object({
  keywords: optional(v.array(v.unknown()), []),
  context: optional(v.string(), ''),
})

function tidy(knowledge: { keywords: readonly unknown[]; context: string } | null) {
  const keywords = dedupeOnboardingKeywords(knowledge?.keywords ?? [])
  const context = knowledge?.context.trim() ?? ''
  return keywords.length > 0 || context ? { keywords, context } : null
}

export const readPostLoginStep = (): string | null => readLocalText(POST_LOGIN_STEP)
export const setPostLoginStep = (step: OnboardingPostLoginStep): void =>
  void writeLocalMark(POST_LOGIN_STEP, step)
export const setPostLoginOwner = (id: UserId): void => void writeLocalMark(POST_LOGIN_OWNER, String(id))
export const isNewAccountEntry = (): boolean => (readLocalText(ENTRY) ?? 'new-account') === 'new-account'

export const readPendingOnboardingKnowledge = (): PendingOnboardingKnowledge | null =>
  tidy(readStored(PENDING_KNOWLEDGE, storedKnowledge))

export const clearPendingOnboardingKnowledge = (): void => removeLocalText(PENDING_KNOWLEDGE)

export function clearOnboardingPostLogin(): void {
  for (const key of [PENDING_KNOWLEDGE, POST_LOGIN_STEP, POST_LOGIN_OWNER, ENTRY]) removeLocalText(key)
}

/** What an earlier onboarding has left for this account, and was never answered. */
const readWaiting = (ownerId: UserId | null | undefined): PendingOnboardingKnowledge | null =>
  ownerId && readLocalText(POST_LOGIN_OWNER) === String(ownerId) ? readPendingOnboardingKnowledge() : null

/** Without an owner it belongs to the next account that signs in. */
export function savePendingOnboardingKnowledge(
  knowledge: OnboardingKnowledge | null | undefined,
  entry: OnboardingEntry = 'new-account',
  ownerId?: UserId | null,
): void {
  const waiting = readWaiting(ownerId)
  const pending = tidy({
    keywords: [...(waiting?.keywords ?? []), ...(knowledge?.keywords ?? [])],
    context: mergeOnboardingContextText(waiting?.context ?? '', knowledge?.context ?? ''),
  })
  clearOnboardingPostLogin()
  writeLocalMark(ENTRY, entry)
  setPostLoginStep(pending ? 'knowledge' : 'source')
  if (ownerId) setPostLoginOwner(ownerId)
  if (pending) writeLocalMark(PENDING_KNOWLEDGE, JSON.stringify(pending))
}

/** Like saving, but a signed-in user is asked at the next sign-in, and without knowledge nothing is left to do. */
export function queueOnboardingPostLogin(
  knowledge: OnboardingKnowledge | null | undefined,
  entry: OnboardingEntry = 'new-account',
  ownerId?: UserId | null,
): void {
  savePendingOnboardingKnowledge(knowledge, entry, ownerId)
  if (!readPendingOnboardingKnowledge()) clearOnboardingPostLogin()
  else if (entry === 'signed-in') setPostLoginStep('deferred')
}

export function hasPendingOnboardingPostLogin(userId: UserId | null | undefined): boolean {
  const owner = readLocalText(POST_LOGIN_OWNER)
  if (owner && owner !== String(userId)) return false
  return Boolean(readPostLoginStep() || readPendingOnboardingKnowledge())
}
