/**
 * After the sign-in: the import of the onboarding's keywords and context, then the survey. Each step is
 * noted on the device, so that a run which is cut short goes on for the same account later.
 */
import { ref } from 'vue'
import { createLatest } from '@shared/util/latest'
import type { AiConfigRecord } from '@/features/assistant'
import {
  clearOnboardingPostLogin,
  clearPendingOnboardingKnowledge,
  hasPendingOnboardingPostLogin,
  isNewAccountEntry,
  readPendingOnboardingKnowledge,
  readPostLoginStep,
  setPostLoginOwner,
  setPostLoginStep,
} from '../handoff/pendingKnowledge'
import { mergeOnboardingContextText } from '../knowledge/dedupe'
import { exceedsKnowledgeLimits } from '../knowledge/keywords'
import { mergeOnboardingKeywords, mergeOnboardingKeywordText } from './merge'
import { claim, previewRevision } from './trialClaim'

export type OnboardingPostLoginStage = 'idle' | 'loading' | 'merge' | 'source' | 'error'
export type ImportError = 'loadFailed' | 'saveFailed' | 'syncFailed' | 'changed' | 'limit'

type KnowledgeText = Pick<AiConfigRecord, 'keywords' | 'context'>

export interface PostLoginOptions {
  userId(): string | null
  /** Waits until one dialog has gone before the next comes. */
  transition(): Promise<void>
  shouldAskSource(): Promise<boolean>
  sourceCompleted(): void
  load(): Promise<AiConfigRecord>
  save(record: AiConfigRecord): Promise<boolean>
  saved(record: AiConfigRecord): void
}

/** The answer, unless the run has been superseded while it was awaited. */
type Own = <Answer>(answer: Promise<Answer>) => Promise<Answer>

/**
 * White space alone counts as nothing.
 */
const isBlank = ({ keywords, context }: KnowledgeText): boolean => !keywords.trim() && !context.trim()

export function useOnboardingPostLogin(options: PostLoginOptions) {
  const stage = ref<OnboardingPostLoginStage>('idle')
  const busy = ref(false)
  const error = ref<ImportError | ''>('')
  const keywords = ref<string[]>([])
  const context = ref('')

  const runs = createLatest()
  // The account that the current work belongs to. Null before the first start and after `cancel`,
  // which makes `isOwner` false.
  let owner: string | null = null
  // Empty means that there is no trial session to claim, and the import then goes through `save`.
  let revision = ''
  // The account's text as the user's merge was built on it. A different text at the next load
  // means that someone changed it meanwhile.
  let baseline: KnowledgeText = { keywords: '', context: '' }
  /** What a failure at this point would mean to the user. */
  let failure: ImportError = 'loadFailed'

  const isOwner = (): boolean => owner !== null && options.userId() === owner

  function show(next: OnboardingPostLoginStage, reason: ImportError | '' = ''): void {
    stage.value = next
    error.value = reason
  }

  // Runs `act` as the newest run and turns its failure into a stage. Steps pass their awaited
  // calls through `own`, which throws once the run is replaced or the account has changed, so
  // nested steps end together without checks of their own.
  async function work(stageOnFailure: 'merge' | 'error', act: (own: Own) => Promise<void>): Promise<void> {
    const isCurrent = runs.hold()
    const own: Own = async (pending) => {
      const answer = await pending
      if (!isCurrent() || !isOwner()) throw new Error('superseded')
      return answer
    }
    busy.value = true
    error.value = ''
    failure = 'loadFailed'
    try {
      await act(own)
    } catch (cause) {
      // Whatever a superseded run fails with concerns nobody now, and the stage belongs to its
      // successor.
      if (!isCurrent() || !isOwner()) return
      console.warn('[Onboarding] The import failed:', cause)
      // This step is noted only after the write succeeded, so the user is told that the refresh
      // failed, not the import.
      if (readPostLoginStep() === 'sync') show('error', 'syncFailed')
      else show(stageOnFailure, failure)
    } finally {
      // After a replacement or `cancel`, `busy` is no longer this run's to clear.
      if (isCurrent()) busy.value = false
    }
  }

  function finish(): void {
    if (!isOwner()) return
    if (stage.value === 'source') options.sourceCompleted()
    clearOnboardingPostLogin()
    show('idle')
  }

  async function survey(own: Own): Promise<void> {
    if (await own(options.shouldAskSource())) show('source')
    else finish()
  }

  async function moveOn(own: Own): Promise<void> {
    // Knowledge is dropped and the step noted before the first wait, so a run cut short here
    // resumes with the survey instead of importing twice.
    clearPendingOnboardingKnowledge()
    setPostLoginStep('source')
    show('loading')
    await own(options.transition())
    await survey(own)
  }

  async function refresh(own: Own): Promise<void> {
    options.saved(await own(options.load()))
    await moveOn(own)
  }

  function putFirst(first: KnowledgeText): void {
    // The account's entries lead and the user's edited ones follow: "evening" before A and c gives
    // evening, A, c.
    keywords.value = mergeOnboardingKeywords(first.keywords, keywords.value)
    // The edited text may hold it already, from the first merge.
    if (context.value.includes(first.context.trim())) return
    context.value = mergeOnboardingContextText(first.context, context.value)
  }

  async function reviewAgain(own: Own, account: KnowledgeText): Promise<void> {
    // Or the claim would report the same change once more.
    revision &&= await own(previewRevision())
    // Without the new baseline the next confirm would find the same difference and come back here
    // again.
    baseline = account
    putFirst(account)
    show('merge', 'changed')
  }

  async function importMerged(own: Own): Promise<void> {
    // Merging with an empty text only removes duplicates, so the limits are measured on the list
    // that would be sent.
    if (exceedsKnowledgeLimits(mergeOnboardingKeywords('', keywords.value), context.value))
      return show('merge', 'limit')
    // The dialog may have been open for long, so the account is read again before it is
    // overwritten.
    const account = await own(options.load())
    if (account.keywords !== baseline.keywords || account.context !== baseline.context)
      return reviewAgain(own, account)
    const merged = { keywords: mergeOnboardingKeywordText('', keywords.value), context: context.value.trim() }
    // Two blanks need no write. If the account has text and the user emptied the fields, the blank
    // result is still saved.
    if (isBlank(merged) && isBlank(account)) return moveOn(own)
    failure = 'saveFailed'
    // Null also comes back when the service no longer knows the session; the import then falls
    // through to `save`.
    const claimed = revision ? await own(claim(revision, merged)) : null
    if (claimed === 'changed') return reviewAgain(own, await own(options.load()))
    if (!claimed && !(await own(options.save({ isActivated: true, ...merged })))) throw new Error('refused')
    // Noted before the refresh, so that a retry after a failure there only loads again and does
    // not write twice.
    setPostLoginStep('sync')
    await refresh(own)
  }

  async function offerImport(own: Own): Promise<void> {
    // Replaces a deferred step, so an interrupted import can go on later without `force`.
    setPostLoginStep('knowledge')
    baseline = await own(options.load())
    const pending = readPendingOnboardingKnowledge()
    revision = await own(previewRevision())
    keywords.value = mergeOnboardingKeywords(baseline.keywords, pending?.keywords ?? [])
    context.value = mergeOnboardingContextText(baseline.context, pending?.context ?? '')
    // A new account reviews the import even when it has nothing yet; an existing one is asked only
    // if it has text that the merge would touch.
    if (isNewAccountEntry() || !isBlank(baseline)) show('merge')
    else if (keywords.value.length > 0 || context.value) await importMerged(own)
    else await moveOn(own)
  }

  /** Work that a signed-in user left for the next sign-in starts only with `force`. */
  async function start(force = false): Promise<void> {
    const step = readPostLoginStep()
    const userId = options.userId()
    if ((step === 'deferred' && !force) || busy.value || stage.value === 'merge' || stage.value === 'source')
      return
    if (!userId || !hasPendingOnboardingPostLogin(userId)) return
    owner = userId
    // Ties the work to this account, so that another one signing in on the device does not pick it
    // up.
    setPostLoginOwner(userId)
    show('loading')
    // Resumes at the noted step: only the survey, only the refresh, or the whole import.
    const next = step === 'source' ? survey : step === 'sync' ? refresh : offerImport
    await work('error', next)
  }

  async function confirm(): Promise<void> {
    if (stage.value === 'merge' && !busy.value && isOwner()) await work('merge', importMerged)
  }

  async function skip(): Promise<void> {
    if (busy.value || !isOwner()) return
    // Once the knowledge is saved there is nothing left to skip but the refresh, so that is tried
    // again. Before that, skipping drops the pending knowledge and goes on to the survey.
    await (readPostLoginStep() === 'sync' ? start() : work('error', moveOn))
  }

  function cancel(): void {
    // Waiting calls now end as superseded. The step noted on the device stays, so a later `start`
    // can continue.
    runs.cancel()
    owner = null
    busy.value = false
    show('idle')
  }

  return { stage, busy, error, keywords, context, start, confirm, skip, finish, cancel }
}
