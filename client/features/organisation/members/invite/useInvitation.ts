/*
 * Gathers recipients in step 1 and invites them with one request from step 2. Opening the dialog
 * runs startAnew(), which refills the list from the draft kept for that enterprise; afterwards a
 * sync watcher writes changes back to it. takeTyped() moves good entries from the field to the
 * list and leaves the refused ones, and goOn() reaches step 2 once the field is empty. `opening`
 * ties a request to the visit that began it, so a late answer can't alter a dialog opened since.
 * Recipients the service refuses end up in `conflicts` and bring the user back to step 1.
 */
import { safeParse } from 'valibot'
import { computed, onScopeDispose, reactive, type Ref, ref, watch } from 'vue'
import { type EnterpriseAccountId, useAccountContextStore } from '@/core/account'
import { type Draft, openDraft } from '@/core/drafts'
import { describeFailure, failureText, outcomeOf } from '@/core/http'
import { getCurrentRegion } from '@/core/region'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { ENTERPRISE_INVITE_CONFLICT_CODE, inviteConflicts } from '@shared/service/organisation'
import { createLatest } from '@shared/util/latest'
import { enterpriseApi, type EnterpriseId } from '../../enterpriseApi'
import { classifyInviteRecipients, recipientKey, TYPED_RECIPIENTS } from './recipients'

export interface InvitationOptions {
  isOpen: Ref<boolean>
  /**
   * Read anew at each use and watched: a change closes the dialog. With null there is neither a
   * draft nor a request.
   */
  enterpriseId(): EnterpriseId | null
  /**
   * Called just before the dialog closes, and not if it was closed or reopened while the request
   * ran.
   */
  onSent(): void
}

/**
 * Empty for other failures and for data that doesn't fit the schema, so callers treat both as a
 * failure without named recipients.
 */
function conflictsIn(error: unknown) {
  const { businessCode, responseData } = describeFailure(error)
  if (businessCode !== ENTERPRISE_INVITE_CONFLICT_CODE) return []
  const { success, output } = safeParse(inviteConflicts, responseData)
  return success ? output.conflicts : []
}

/** The people to invite, gathered in a first step and confirmed in a second. One request invites them all. */
export function useInvitation({ isOpen, enterpriseId, onSent }: InvitationOptions) {
  const account = useAccountContextStore()
  const allowPhone = getCurrentRegion() === 'cn'
  const step = ref<1 | 2>(1)
  const recipients = ref<string[]>([])
  const typed = ref('')
  const typingError = ref('')
  const isSubmitting = ref(false)
  // Switched on by the caller through the returned ref. While it is true goOn() does nothing.
  const isReviewing = ref(false)
  /** Why the service refused a recipient, by its key. */
  const conflicts = reactive(new Map<string, string>())
  const opening = createLatest()
  /** When the list was typed that an earlier visit left unsent. */
  const resumedFrom = ref<number | null>(null)
  let draft: Draft | undefined
  /** The list to which the answer was lost. */
  let unanswered = ''

  // At once, so that it can't take away what is said about this very text.
  watch(typed, () => (typingError.value = ''), { flush: 'sync' })

  const conflictOf = (recipient: string): string | undefined => conflicts.get(recipientKey(recipient))
  const conflictCount = computed(() => recipients.value.filter((one) => conflictOf(one) !== undefined).length)
  const sortTyped = (known: readonly string[]) =>
    classifyInviteRecipients(typed.value.match(TYPED_RECIPIENTS) ?? [], known, allowPhone)
  // The typed text matters only while the list is empty, hence nothing is passed as known. One
  // good entry in the field is enough, though goOn() may still stop at a bad one beside it.
  const canGoOn = computed(
    () =>
      step.value === 2 ||
      (!isReviewing.value && (recipients.value.length > 0 || sortTyped([]).accepted.length > 0)),
  )

  /** What is refused stays in the field, to be corrected, and apart from what is typed behind it. */
  function takeTyped(): void {
    const { accepted, invalid, duplicates } = sortTyped(recipients.value)
    const refused = [...new Set([...invalid, ...duplicates])]
    // The empty last entry makes join() end in a separator again: "anna," becomes ["anna", ""] and
    // then "anna, ".
    if (refused.length > 0 && /[,;，；]\s*$/.test(typed.value)) refused.push('')
    recipients.value = [...recipients.value, ...accepted]
    // Must come before the messages below, because changing the text clears `typingError` through
    // the sync watcher.
    typed.value = refused.join(', ')
    if (invalid.length > 0) {
      typingError.value = t(
        allowPhone ? 'organization.invite.invalidFormat' : 'organization.invite.invalidEmail',
      )
    } else if (duplicates.length > 0) {
      typingError.value = t(
        allowPhone ? 'organization.invite.duplicateAccount' : 'organization.invite.duplicateEmail',
      )
    }
  }

  /** From a list, whose mistyped entries join what is being typed. */
  function add(accepted: readonly string[], mistyped: readonly string[] = []): void {
    // Appended as given, without sorting, so the caller has to classify these beforehand.
    recipients.value = [...recipients.value, ...accepted]
    typingError.value = ''
    if (mistyped.length === 0) return
    typed.value = [typed.value, ...mistyped].filter(Boolean).join(', ')
    takeTyped()
  }

  function remove(index: number): void {
    const [removed = ''] = recipients.value.splice(index, 1)
    conflicts.delete(recipientKey(removed))
  }

  function removeConflicts(): void {
    // Filter first: once the map is cleared, conflictOf() finds nothing to remove.
    recipients.value = recipients.value.filter((one) => conflictOf(one) === undefined)
    conflicts.clear()
  }

  function markRefused(error: unknown): void {
    const refused = conflictsIn(error)
    // Without named recipients the step stays at 2, and the same list can be sent again.
    if (refused.length === 0) return console.error('Failed to invite members:', error)
    conflicts.clear()
    for (const { recipient, reason } of refused) conflicts.set(recipientKey(String(recipient)), reason)
    step.value = 1
  }

  async function invite(id: EnterpriseId, accountContextSnapshot: EnterpriseAccountId): Promise<void> {
    const emails = recipients.value
    const list = [id, ...emails].join('\n')
    const isRepeated = list === unanswered
    try {
      // A repeat may be refused just because the first attempt arrived. The general error message
      // is held back until that is ruled out, and shown by the toast below.
      const options = { accountContextSnapshot, showError: !isRepeated }
      await enterpriseApi.inviteMembers({ emails, creditSetId: null }, options)
      unanswered = ''
    } catch (error) {
      const reasons = conflictsIn(error).map(({ reason }) => reason)
      // With two recipients, ALREADY_PENDING and ALREADY_MEMBER count as invited by the first
      // attempt. Two times ALREADY_MEMBER doesn't, as no invitation is pending; nor does a single
      // conflict, as the other recipient is unaccounted for.
      const isInvited =
        reasons.includes('ALREADY_PENDING') && reasons.every((one) => one.startsWith('ALREADY_'))
      // By the first time, then. Some may have accepted since.
      if (isRepeated && isInvited && reasons.length === emails.length) return
      if (isRepeated) toast.error(failureText(error))
      // A refusal is an answer. After anything else the invitations may have gone out, so the list
      // is remembered for the next attempt.
      if (outcomeOf(error) !== 'refused') unanswered = list
      throw error
    }
  }

  async function send(): Promise<void> {
    const [workspace, id] = [account.currentEnterpriseAccount, enterpriseId()]
    if (workspace?.enterpriseAccountId == null || id === null || workspace.enterpriseId !== id) return
    const isCurrent = opening.hold()
    // Reopening replaces `draft` while the request runs; the one to clear is the one that was
    // sent.
    const sent = draft
    isSubmitting.value = true
    try {
      await invite(id, workspace.enterpriseAccountId)
      sent?.clear()
      // The sent draft is cleared even so, but the dialog now belongs to another visit and must
      // stay open.
      if (!isCurrent()) return
      draft = undefined
      toast.success(t('organization.invite.success'))
      onSent()
      isOpen.value = false
    } catch (error) {
      if (isCurrent()) markRefused(error)
    } finally {
      if (isCurrent()) isSubmitting.value = false
    }
  }

  async function goOn(): Promise<void> {
    if (!isOpen.value || isSubmitting.value || isReviewing.value) return
    if (step.value === 2) return send()
    takeTyped()
    // Whatever takeTyped() refused is still in the field and holds the user in step 1.
    if (!typed.value && recipients.value.length > 0) step.value = 2
  }

  function discard(): void {
    resumedFrom.value = null
    // The sync watcher keeps the emptied list in the draft, which stays in use for what is added
    // next; cancel() gives the draft up altogether.
    recipients.value = []
    typed.value = typingError.value = ''
    conflicts.clear()
  }

  /** Nothing of the list is offered again. */
  function cancel(): void {
    draft?.clear()
    draft = undefined
    isOpen.value = false
  }

  /** With what was left unsent. */
  function startAnew(): void {
    // Before discard(): its changes would otherwise be written over the list that is about to be
    // resumed.
    draft = undefined
    discard()
    step.value = 1
    isSubmitting.value = isReviewing.value = false
    const id = enterpriseId()
    if (id === null) return
    const own = openDraft(`invitation:${id}`)
    const { changes = {}, changedAt = null } = own.earlier ?? {}
    recipients.value = changes.recipients?.to.split('\n') ?? []
    typed.value = changes.typed?.to ?? ''
    resumedFrom.value = changedAt
    // Last, so that filling in the earlier values isn't itself kept as a change.
    draft = own
  }

  // At once: the dialog may be left before anything else runs.
  watch(
    () => ({ recipients: recipients.value.join('\n'), typed: typed.value.trim() }),
    (unsent) => {
      const filled = Object.entries(unsent).filter(([, to]) => to)
      draft?.keep(Object.fromEntries(filled.map(([name, to]) => [name, { from: '', to }])))
    },
    { flush: 'sync' },
  )
  watch(
    isOpen,
    (open) => {
      // On closing as well as opening, so that a request still running loses its hold on the
      // dialog.
      opening.cancel()
      if (open) startAnew()
    },
    { immediate: true },
  )
  watch(enterpriseId, () => (isOpen.value = false))
  onScopeDispose(opening.cancel)

  return {
    allowPhone,
    step,
    recipients,
    typed,
    typingError,
    isSubmitting,
    isReviewing,
    conflictCount,
    canGoOn,
    resumedFrom,
    discard,
    cancel,
    conflictOf,
    add,
    takeTyped,
    remove,
    removeConflicts,
    goOn,
  }
}
