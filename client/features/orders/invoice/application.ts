/** Sends the application, and follows the service when it wants the title changed. */
import { ref, watch } from 'vue'
import {
  AUTOMATIC_CHANNEL,
  type InvoiceAccountType,
  type InvoiceApplyRequest,
  InvoiceBusinessCode,
} from '@shared/service/invoices'
import { type Draft, openDraft } from '@/core/drafts'
import { describeFailure, failureText, outcomeOf } from '@/core/http'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { formatInvoiceAmount } from '../currency'
import { invoiceApi } from './invoiceApi'
import { type EligibleOrderRow, toOrderRow } from './rows'
import type { InvoiceSession } from './session'
import type { TitleEditor, TitleInputName } from './titleEditor'
import { buyerFields } from './titleRules'
import type { Titles } from './titles'

/** The longest that mail can be sent to. The pattern takes seconds to refuse a long text. */
const MAX_EMAIL_LENGTH = 254
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const isEmail = (text: string): boolean => text.length <= MAX_EMAIL_LENGTH && EMAIL.test(text)

/**
 * Codes with which the service refuses a single input. The name on the right picks the input to
 * focus and is also part of the message key, as in `invoice.selfService.bankAccountInvalid`.
 */
const REFUSED_INPUTS = new Map<number | undefined, TitleInputName>([
  [InvoiceBusinessCode.BANK_ACCOUNT_INVALID, 'bankAccount'],
  [InvoiceBusinessCode.COMPANY_PHONE_INVALID, 'companyPhone'],
])

/**
 * Progress counts on the automatic channel alone; if it is missing there, the application reads as
 * received.
 */
function describeReceipt({
  processingChannel,
  progress,
}: Awaited<ReturnType<typeof invoiceApi.apply>>): MessageKey {
  if (processingChannel !== AUTOMATIC_CHANNEL) return 'invoice.selfService.requestReceivedDesc'
  return progress?.needsAttention ? 'invoice.automatic.needsAttention' : 'invoice.automatic.received'
}

interface Parts {
  titles: Titles
  editor: TitleEditor
  orders(): EligibleOrderRow[]
  onAccepted(): void
  /** Another request holds these orders, which are given as they are now. */
  onTaken(orders: EligibleOrderRow[]): void
}

const PAGE_SIZE = 50

/** Those of the orders that a request holds now. */
async function findTaken(
  accountType: InvoiceAccountType,
  orders: readonly EligibleOrderRow[],
): Promise<EligibleOrderRow[]> {
  // Orders leave this set as they turn up, so the paging can stop early once none is left.
  const wanted = new Set(orders.map(({ orderNo }) => orderNo))
  const taken: EligibleOrderRow[] = []
  // `pages` starts at 1 to let the first request through; each answer then puts the real count in
  // its place. If the last order wanted is on page 2 of 5, pages 3 to 5 aren't fetched.
  for (let pageNum = 1, pages = 1; pageNum <= pages && wanted.size > 0; pageNum += 1) {
    const query = { accountType, pageNum, pageSize: PAGE_SIZE }
    const page = await invoiceApi.getEligibleOrders(query, { showError: false })
    // `delete` is true only the first time, so an order that slips onto a second page between two
    // requests is counted once.
    const found = page.records.filter(({ orderNo }) => wanted.delete(orderNo)).map(toOrderRow)
    taken.push(...found.filter(({ invoicing }) => invoicing))
    pages = page.pages
  }
  return taken
}

/** Whether one request holds all orders of the application, with its title and address. Null if nobody can tell. */
async function hasArrived(
  { accountType, orderNos, invoiceTitle, invoiceEmail }: InvoiceApplyRequest,
  taken: readonly EligibleOrderRow[],
): Promise<boolean | null> {
  // The set folds equal ids together: orders held by one request leave `others` empty.
  const [requestId, ...others] = new Set(taken.map((order) => order.requestId))
  // With three orders sent and only two of them held, or all three held by two requests, it can't
  // be this application that holds them.
  if (taken.length < orderNos.length || others.length > 0) return false
  if (requestId === undefined) return null
  // A failed look at the request means "can't tell". It mustn't throw, or it would hide the
  // failure that is being explained.
  const request = await invoiceApi.getRequestDetail(requestId, accountType).catch(() => null)
  if (!request?.invoiceTitle || !request.invoiceEmail) return null
  const isSameAddress = request.invoiceEmail.toLowerCase() === invoiceEmail.toLowerCase()
  return isSameAddress && request.invoiceTitle === invoiceTitle
}

/**
 * `submit` and `reviewTitle` share one lock, so neither runs during the other. A sent application
 * ends in `accept`, or in `explain`, which shows the title that the service proposes, opens the
 * editor at the refused input, or searches the orders for an application that got through
 * unanswered.
 */
export function createApplication(session: InvoiceSession, parts: Parts) {
  const { titles, editor, orders } = parts
  const { view } = session
  const email = ref('')
  const isEmailWrong = ref(false)
  /** The chosen title as the service would write it. */
  const suggestion = ref('')
  const submitting = ref(false)
  const receipt = ref<MessageKey>('invoice.selfService.requestReceivedDesc')

  let kept: Draft | undefined

  /** The address that was typed for the present owner the last time. */
  function resumeEmail(): void {
    // The draft is changed before the address: the watcher below runs at once, and would otherwise
    // write this owner's address into the former owner's draft.
    kept = openDraft(`invoice-email:${session.owner()}`)
    email.value = kept.earlier?.changes.email?.to ?? ''
  }
  resumeEmail()
  watch(
    email,
    (to) => {
      isEmailWrong.value = false
      // An emptied input keeps no change at all, so there is no empty address to resume later.
      kept?.keep(to ? { email: { from: '', to } } : {})
    },
    { flush: 'sync' },
  )
  // A proposal holds for one title on one visit to the form. If it outlived a change of either,
  // `send` would put it on another title as already confirmed.
  watch([view, titles.chosen], () => (suggestion.value = ''))

  /** Whether the user still looks at the form with the title that is chosen now. */
  function holdForm(): () => boolean {
    const isCurrent = session.hold()
    const id = titles.chosen.value?.id
    // Ids are compared rather than entries, so a title that was merely replaced by a newer copy of
    // itself still counts as the chosen one.
    return () => isCurrent() && view.value === 'form' && titles.chosen.value?.id === id
  }

  /** The editor starts from what the service holds now, not from our older copy. */
  async function openForCorrection(input?: TitleInputName): Promise<void> {
    // Must be taken before the wait: it is there to notice a user who leaves the form or picks
    // another title during the load.
    const isAtForm = holdForm()
    await titles.load()
    const title = titles.chosen.value
    if (title && isAtForm() && !titles.failed.value) editor.edit(title, 'form', input)
  }

  async function explain(error: unknown, sent: InvoiceApplyRequest): Promise<void> {
    const { businessCode, responseData } = describeFailure(error)
    const input = REFUSED_INPUTS.get(businessCode)
    const isProposal = businessCode === InvoiceBusinessCode.TITLE_CONFIRMATION_REQUIRED
    // A proposal needs a non-empty text; without one the failure is explained by the orders. The
    // text isn't sent by itself: the next submit sends it as `invoiceTitle`, with
    // `titleFormatConfirmed` true.
    if (isProposal && typeof responseData === 'string' && responseData) {
      suggestion.value = responseData
    } else if (input) {
      toast.warning(t(`invoice.selfService.${input}Invalid`))
      await openForCorrection(input)
    } else {
      await explainByOrders(error, sent)
    }
  }

  /** The application may have arrived although its answer didn't: the orders tell. */
  async function explainByOrders(failure: unknown, sent: InvoiceApplyRequest): Promise<void> {
    // Two guards, as the outcomes reach differently: an acceptance counts anywhere in the same
    // session, while an error is of use only to somebody still at the form.
    const [isCurrent, isAtForm] = [session.hold(), holdForm()]
    // Null means that the lookup failed, an empty list that no request holds the orders. The
    // checks below keep the two apart.
    const taken = await findTaken(sent.accountType, orders()).catch(() => null)
    let text = failureText(failure)
    // What is refused may be a second try, when nobody could tell of the first.
    const isOurs = taken && (await hasArrived(sent, taken))
    if (isOurs && isCurrent()) return accept('invoice.selfService.requestReceivedDesc')
    // A refusal keeps the text of its failure. Otherwise null means that nobody can tell whether
    // the application arrived, and held orders that aren't ours mean that another request has
    // them.
    if (outcomeOf(failure) !== 'refused') {
      if (isOurs === null) text = t('invoice.automatic.UNKNOWN')
      else if (taken?.length) text = t('invoice.selfService.ordersTaken')
    }
    if (!isAtForm()) return
    if (!taken?.length) return void toast.error(text)
    const detail = taken.map(({ date, amount }) => `${date} · ${formatInvoiceAmount(amount)}`).join(', ')
    toast.error(t('common.withDetail', { text, detail }))
    parts.onTaken(taken)
  }

  function accept(description: MessageKey): void {
    receipt.value = description
    toast.success(t('enterpriseInvoice.applySuccess'))
    parts.onAccepted()
  }

  async function whileSubmitting(work: () => Promise<void>): Promise<void> {
    if (submitting.value) return
    const isCurrent = session.hold()
    submitting.value = true
    try {
      await work()
    } finally {
      // Work that outlives its session leaves the flag alone, since by then it may stand for a
      // submission of the next session.
      if (isCurrent()) submitting.value = false
    }
  }

  async function send(): Promise<void> {
    const title = titles.chosen.value
    if (!title || orders().length === 0) return
    // `buyerFields` needs the kind of buyer, so a title without one goes to the editor first and
    // nothing is sent.
    if (!title.buyerKind) {
      editor.edit(title, 'form')
      return void toast.warning(t('invoice.automatic.chooseBuyerKind'))
    }
    isEmailWrong.value = !isEmail(email.value.trim())
    if (isEmailWrong.value) return
    const isCurrent = session.hold()
    const isAtForm = holdForm()
    // Built once and handed to `explain` as well, so a lost answer is looked up by what was really
    // sent, even if the inputs have changed since.
    const application: InvoiceApplyRequest = {
      ...buyerFields(title, title.buyerKind),
      accountType: session.accountType(),
      orderNos: orders().map(({ orderNo }) => orderNo),
      titleId: title.id,
      invoiceTitle: suggestion.value || title.name,
      titleFormatConfirmed: suggestion.value !== '',
      invoiceEmail: email.value.trim(),
    }
    try {
      const result = await invoiceApi.apply(application)
      if (isCurrent()) accept(describeReceipt(result))
    } catch (error) {
      if (isAtForm()) await explain(error, application)
    }
  }

  return {
    email,
    isEmailWrong,
    suggestion,
    submitting,
    receipt,
    resumeEmail,
    submit: (): Promise<void> => whileSubmitting(send),
    reviewTitle: (): Promise<void> => whileSubmitting(openForCorrection),
  }
}
