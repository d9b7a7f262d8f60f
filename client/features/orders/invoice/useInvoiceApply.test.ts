/*
 * Runs the whole invoice dialog without a component: useInvoiceApply is called in an effect scope,
 * the calls of invoiceApi are replaced by spies, and the props are reactive so that a test can
 * close the dialog or change its owner. Most tests go through openForm, which leaves two orders
 * ticked and the form shown, then let one call fail, hang or answer differently. What counts is
 * the view shown, the ticks left, the toasts and what was sent.
 */
import { createPinia, disposePinia, type Pinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope, reactive } from 'vue'
import type { InvoiceTitle } from '@shared/service/invoices'
import { sleep } from '@shared/util/time'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { BusinessError, request } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'
import { invoiceApi } from './invoiceApi'
import type { InvoiceView } from './session'
import { type InvoiceApplyProps, useInvoiceApply } from './useInvoiceApply'

/**
 * The mock below is moved above the imports, so the object that its factory returns has to be
 * hoisted too.
 */
const toast = vi.hoisted(() => ({
  success: vi.fn<() => void>(),
  warning: vi.fn<() => void>(),
  error: vi.fn<() => void>(),
}))
vi.mock('@/kit/toast', () => ({ toast }))

/**
 * Without an invoice type the title counts as normal, which together with its header type makes it
 * fit the types that the form starts with.
 */
const title = (id: number, fields: Partial<InvoiceTitle> = {}): InvoiceTitle => ({
  id,
  invoiceTitle: `Company (${id})`,
  titleType: 2,
  invoiceTaxNo: '91310000MA1FL8XW2K',
  defaultFlag: false,
  ...fields,
})
/**
 * Order 3 carries an invoice status and can't be ticked, so ticking the whole page gives 2 × 10 =
 * 20. With three pages there is more to load after the first.
 */
const page = (ids: number[], current = 1) => ({
  records: ids.map((id) => ({
    id,
    orderNo: `no-${id}`,
    amount: 10,
    invoiceStatus: id === 3 ? 3 : undefined,
  })),
  current,
  pages: 3,
})
/** The request that the form's application becomes. */
const held = (invoiceEmail = 'ada@example.com') => ({
  id: 9,
  amount: 20,
  invoiceTitle: 'Company (2)',
  invoiceEmail,
})
const refusal = (businessCode: number, responseData?: string) =>
  new BusinessError('Refused', { businessCode, responseData })
/**
 * A timer runs only after the waiting promise callbacks, so answers that are already there have
 * been taken in and the watchers have run.
 */
const settle = (): Promise<void> => sleep(0)

const getOrders = vi.spyOn(invoiceApi, 'getEligibleOrders')
const getRequests = vi.spyOn(invoiceApi, 'getRequests')
const getTitles = vi.spyOn(invoiceApi, 'getTitles')
const updateTitle = vi.spyOn(invoiceApi, 'updateTitle')
const apply = vi.spyOn(invoiceApi, 'apply')
const getRequest = vi.spyOn(invoiceApi, 'getRequestDetail')

let pinia: Pinia
let scope: EffectScope
beforeEach(() => {
  localStorage.clear()
  pinia = setActivePinia(createPinia())
  scope = effectScope()
  // This forgets the recorded calls but not the answers that a test has set, which is why the
  // defaults are given again below.
  vi.clearAllMocks()
  getOrders.mockResolvedValue(page([1, 2, 3]))
  getRequests.mockResolvedValue({ records: [], pages: 0 })
  // Title 2 is the default and is therefore chosen, though title 1 comes first. Each call makes
  // new objects, so no test sees what another did to them.
  getTitles.mockImplementation(async () => [title(1), title(2, { defaultFlag: true })])
  apply.mockResolvedValue({})
  getRequest.mockResolvedValue(held())
})
afterEach(() => {
  // Ends the watchers and cancels the generation, so that a dialog from one test doesn't react
  // during the next.
  scope.stop()
  disposePinia(pinia)
})

async function open() {
  const props = reactive<InvoiceApplyProps>({
    modelValue: true,
    accountType: 'personal',
    initialView: 'select',
  })
  const invoice = scope.run(() => useInvoiceApply(props))!
  // The lists are requested as soon as the dialog is set up, because its watcher runs immediately.
  // Here they have arrived.
  await settle()
  return { ...invoice, props }
}

async function openForm() {
  const invoice = await open()
  // Ticked from the end, with order 3 refused, the selection is 2, 1. That differs from the order
  // of the list, so the tests can tell which of the two is kept.
  for (const order of invoice.orders.rows.value.toReversed()) invoice.selection.toggle(order)
  invoice.view.value = 'form'
  // The spaces are there to be trimmed: what is sent has to be the bare address.
  invoice.application.email.value = ' ada@example.com '
  return invoice
}

// The titles are held back until the ticks are set, so their late arrival would show if it cleared
// them.
it('keeps picked orders when slower lists and further pages arrive, until the list is replaced', async () => {
  let sendTitles!: (titles: InvoiceTitle[]) => void
  getTitles.mockReturnValueOnce(new Promise((resolve) => (sendTitles = resolve)))
  const { orders, selection, refresh } = await open()
  selection.toggleAll()
  sendTitles([])
  // Order 3 comes a second time and must not be listed twice: three rows and this page make four.
  // Order 4 is new and not ticked, so hasAll turns false while the total stays at 20.
  getOrders.mockResolvedValueOnce(page([3, 4], 2))
  orders.loadMore()
  await settle()
  expect([orders.rows.value.length, selection.total.value, selection.hasAll.value]).toEqual([4, 20, false])
  refresh()
  await settle()
  expect(selection.orders.value).toEqual([])
})

it('asks for orders again when they were replaced while a title was chosen', async () => {
  const { refresh, titles, view } = await openForm()
  view.value = 'headerPicker'
  // The reload takes the ticks away while the picker is shown. The view may stay there, and only
  // the way back to the form ends at the orders.
  refresh()
  await settle()
  titles.choose(titles.fitting.value[0]!)
  view.value = 'form'
  await settle()
  expect(view.value).toBe('select')
})

it('reads orders that never came once the line is back, and leaves ticked ones alone', async () => {
  // The first load fails and leaves no rows, the one state in which the dialog reads again by
  // itself.
  getOrders.mockRejectedValueOnce(new Error('offline'))
  const { orders, hasFailed, selection, refresh } = await open()
  const comeBack = async (): Promise<void> => {
    window.dispatchEvent(new Event('online'))
    await settle()
  }
  expect(hasFailed.value).toBe(true)
  await comeBack()
  expect([hasFailed.value, orders.rows.value.length]).toEqual([false, 3])

  // Now a reload fails while rows are there. They stay with their two ticks, and coming back
  // online must not start a reload that would clear them.
  selection.toggleAll()
  getOrders.mockRejectedValueOnce(new Error('offline'))
  refresh()
  await settle()
  await comeBack()
  expect([hasFailed.value, selection.orders.value.length]).toEqual([true, 2])
})

it('goes on with the right page after a reload has failed', async () => {
  const { orders, hasFailed, refresh } = await open()
  getOrders.mockRejectedValueOnce(new Error('offline'))
  refresh()
  await settle()
  expect([hasFailed.value, orders.rows.value.length]).toEqual([true, 3])
  orders.loadMore()
  // The failed reload kept the rows of page 1, so page 2 is next. Had the reload reset the count
  // before it succeeded, page 1 would be asked for again.
  expect(getOrders.mock.lastCall?.[0].pageNum).toBe(2)
})

it('confirms a proposed name only for the title that it was proposed for', async () => {
  const { application, titles, view } = await openForm()
  // The refusal brings the name in another spelling, with wide brackets. The first attempt sends
  // the name as saved, the second sends the proposal as confirmed.
  apply.mockRejectedValue(refusal(2017, 'Company（2）'))
  await application.submit()
  await application.submit()
  // Another title is chosen, so the proposal has to be gone: its name must not be sent, nor the
  // confirmation.
  titles.choose(titles.fitting.value[0]!)
  await settle()
  apply.mockResolvedValue({})
  await application.submit()
  expect(apply.mock.calls.map(([body]) => [body.invoiceTitle, body.titleFormatConfirmed])).toEqual([
    ['Company (2)', false],
    ['Company（2）', true],
    ['Company (1)', false],
  ])
  expect(apply.mock.lastCall?.[0]).toMatchObject({
    orderNos: ['no-2', 'no-1'],
    invoiceEmail: 'ada@example.com',
  })
  // A proposal is a question to the user and not an error, so no error toast may have appeared on
  // the way.
  expect([view.value, toast.error.mock.calls]).toEqual(['success', []])
})

it('sends nothing to what is no address, however long it is', async () => {
  const { application } = await openForm()
  // The first has no dot in its domain. The second, with some 60,000 characters, would stall a
  // pattern that backtracks. The third has the shape of an address but is 405 characters long.
  for (const email of ['ada@example', `a@${'a.'.repeat(30_000)}@`, `a@${'a.'.repeat(200)}com`]) {
    application.email.value = email
    await application.submit()
    expect(application.isEmailWrong.value).toBe(true)
  }
  expect(apply).not.toHaveBeenCalled()
})

it('leads through the editor back to the filled form when the bank account is refused', async () => {
  const { application, editor, selection, titles, view } = await openForm()
  apply.mockRejectedValueOnce(refusal(2018))
  await application.submit()
  expect([view.value, editor.refusedInput.value]).toEqual(['editHeader', 'bankAccount'])
  // The draft has no bank account at all, which alone would be no fault. The fault comes from the
  // refusal and goes once the input is changed.
  expect(editor.faults.value).toEqual({ bankAccount: 'invoice.selfService.bankAccountInvalid' })
  editor.draft.value.bankAccount = '12345678'
  expect(editor.faults.value).toEqual({})
  updateTitle.mockResolvedValue(title(2, { bankAccount: '12345678' }))
  await editor.save()
  // The saved title is adopted and chosen, and the ticks have survived the detour, so the
  // application can be sent again at once.
  expect([view.value, titles.chosen.value?.bankAccount, selection.total.value]).toEqual([
    'form',
    '12345678',
    20,
  ])
})

/** What the service holds of the orders once it has invoiced some of them. */
const pageWith = (invoiced: number[]) => {
  const { records, ...rest } = page([1, 2, 3])
  // The request id is that of held(), so the dialog can look up whose request has taken the
  // orders.
  const asNow = records.map((order) =>
    invoiced.includes(order.id) ? { ...order, invoiceStatus: 1, invoiceRequestId: 9 } : order,
  )
  return { records: asNow, ...rest }
}

const LOST = new Error('network')
const TAKEN = 'Already in another invoice request'
const UNKNOWN = 'Submission result unconfirmed'
const both = (text: string) => `${text} ( · ¥10,  · ¥10)`
/**
 * Only the email differs from the own application, and that has to be enough to tell the two
 * requests apart.
 */
const ofColleague = async () => held('bo@example.com')
const unread = () => Promise.reject(LOST)
// Each row gives how the application fails, which orders are invoiced afterwards, then the view,
// ticks and error expected, and last how the request can be read. Where both orders are invoiced,
// the request decides: if it matches the form, even a refusal ends in success, because an earlier
// try has arrived. If it is a colleague's, the orders are taken, and if it can't be read after a
// lost answer, the result is called unconfirmed.
it.each<[string, Error, number[], InvoiceView, number[], string, typeof invoiceApi.getRequestDetail?]>([
  ['arrived without an answer', LOST, [1, 2], 'success', [], ''],
  ['did not arrive', LOST, [], 'form', [2, 1], 'Request failed'],
  ['came too late for one of its orders', LOST, [2], 'form', [1], `${TAKEN} ( · ¥10)`],
  ['came later than that of a colleague', LOST, [1, 2], 'select', [], both(TAKEN), ofColleague],
  ['nobody can tell anything of', LOST, [1, 2], 'select', [], both(UNKNOWN), unread],
  ['is refused for one of its orders', refusal(2012), [2], 'form', [1], 'Refused ( · ¥10)'],
  ['is refused for all of them', refusal(2012), [1, 2], 'select', [], both('Refused'), ofColleague],
  ['is refused since the first try has arrived', refusal(2012), [1, 2], 'success', [], ''],
])(
  'tells the truth about an application that %s',
  async (_, failure, invoiced, shown, stillPicked, message, findRequest = async () => held()) => {
    getRequest.mockImplementation(findRequest)
    const { application, orders, selection, view } = await openForm()
    apply.mockRejectedValueOnce(failure)
    // Set only after the form was opened, since orders that were already invoiced could not have
    // been ticked.
    getOrders.mockResolvedValue(pageWith(invoiced))
    await application.submit()
    await settle()
    expect([view.value, toast.error.mock.calls.flat().join()]).toEqual([shown, message])
    expect(selection.orders.value.map(({ id }) => id)).toEqual(stillPicked)
    // The rows themselves must show what is taken, too. Order 3 is never free, so only 1 and 2 are
    // compared.
    const free = orders.rows.value.filter(({ invoicing }) => !invoicing).map(({ id }) => id)
    expect(free).toEqual([1, 2].filter((id) => !invoiced.includes(id)))
  },
)

it('lets nobody leave before it is known what has become of an application', async () => {
  const { application, isBusy, view } = await openForm()
  apply.mockRejectedValueOnce(new Error('network'))
  let send!: (orders: ReturnType<typeof page>) => void
  // The orders are read again to find out what became of the application. Held back, they keep
  // that question open.
  getOrders.mockReturnValueOnce(new Promise((resolve) => (send = resolve)))
  const submitted = application.submit()
  await settle()
  // The application has already failed here, yet the dialog stays busy until the orders have
  // answered.
  expect(isBusy.value).toBe(true)
  send(pageWith([1, 2]))
  await submitted
  expect([view.value, isBusy.value]).toEqual(['success', false])
})

it('begins each opening without ticks, and gives back a title that was typed until it is saved', async () => {
  // Signing in changes the scope key, which clears the parts of a dialog that is already set up,
  // so it comes first.
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const { editor, orders, props, selection } = await openForm()
  async function addAgain(): Promise<void> {
    // The wait between closing and opening matters: the watcher would not see a change that is
    // undone before it runs.
    for (const isOpen of [false, true]) {
      props.modelValue = isOpen
      await settle()
    }
    editor.add()
  }
  editor.add()
  Object.assign(editor.draft.value, { name: 'Harbour', taxNumber: '91310000MA1FL8XW2K' })
  // Looks at the rows at the moment of the request: the old ones must be gone before new ones are
  // asked for. If they weren't, the call would fail and the three rows expected below would be
  // missing.
  getOrders.mockImplementationOnce(async () => {
    expect(orders.rows.value).toEqual([])
    return page([1, 2, 3])
  })
  await addAgain()
  expect([selection.total.value, orders.rows.value.length, editor.draft.value.name]).toEqual([
    0,
    3,
    'Harbour',
  ])
  vi.spyOn(invoiceApi, 'createTitle').mockResolvedValue(title(4))
  await editor.save()
  await addAgain()
  // Once saved, the typed title is no longer given back, and adding starts from a blank one.
  expect([editor.draft.value.name, editor.resumedFrom.value]).toEqual(['', null])
})

it('lays what was typed over the title as it is by now', async () => {
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const { editor, titles } = await openForm()
  editor.edit(titles.chosen.value!, 'headerPicker')
  editor.draft.value.name = 'Harbour'
  // The bank account was added after the first edit began. Opening the title again must show it
  // together with the typed name, not the older copy.
  const corrected = title(2, { bankAccount: '12345678', defaultFlag: true })
  getTitles.mockResolvedValueOnce([corrected])
  await titles.load()
  editor.edit(titles.chosen.value!, 'headerPicker')
  expect(editor.draft.value).toMatchObject({ name: 'Harbour', bankAccount: '12345678' })
})

it('saves only what was changed, over what somebody else has saved since', async () => {
  const { editor, titles } = await openForm()
  editor.edit(titles.chosen.value!, 'headerPicker')
  editor.draft.value.address = 'Quay 1'
  // Both have changed the address, and the one being saved stands. The bank details were touched
  // by one side only and must not be emptied.
  const filled = { bankName: 'Bank', bankAccount: '12345678', companyAddress: 'Quay 2' }
  const newest = title(2, filled)
  // This is the read that save makes before it sends. Here the title is no longer the default, and
  // as the user didn't touch that flag, false is what has to be sent.
  getTitles.mockResolvedValueOnce([title(1), newest])
  updateTitle.mockResolvedValueOnce(newest)
  await editor.save()
  expect(updateTitle.mock.lastCall).toMatchObject([
    2,
    { bankName: 'Bank', bankAccount: '12345678', companyAddress: 'Quay 1', defaultFlag: false },
  ])
})

it.each(['at once', 'at the next try'])(
  'adds a title once, though the answer was lost, and finds it %s',
  async (when) => {
    const { editor, titles, view } = await openForm()
    editor.add()
    // The space and the small letters differ from what the service holds, so the added title is
    // found only if the tidied values are compared.
    Object.assign(editor.draft.value, { name: ' Harbour', taxNumber: '91310000ma1fl8xw2k', isDefault: true })
    const added = title(4, { invoiceTitle: 'Harbour', defaultFlag: true })
    const create = vi.spyOn(invoiceApi, 'createTitle').mockClear().mockRejectedValue(new Error('network'))
    // The first read comes before the title is created and shows what existed until then. The
    // second follows the lost answer.
    getTitles.mockResolvedValueOnce([title(1), title(2)])
    // With the second read failing too, the outcome stays unknown and one error is shown. The next
    // save has to look for the title before it would create another.
    if (when !== 'at once') getTitles.mockRejectedValueOnce(new Error('network'))
    getTitles.mockResolvedValue([added, title(1), title(2)])
    await editor.save()
    expect(toast.error).toHaveBeenCalledTimes(when === 'at once' ? 0 : 1)
    if (when !== 'at once') await editor.save()
    expect(create).toHaveBeenCalledOnce()
    expect([view.value, titles.chosen.value?.id]).toEqual(['form', 4])
    expect(titles.fitting.value.filter(({ isDefault }) => isDefault)).toHaveLength(1)
  },
)

it('gives a company its details back after a look at the form for persons', async () => {
  const { editor, titles } = await openForm()
  editor.edit(titles.chosen.value!, 'headerPicker')
  Object.assign(editor.draft.value, { invoiceType: 'vat', phone: '021555' })
  // A copy, since the draft goes on changing. Switching the header type empties the tax number and
  // phone, so going back needs what was there before.
  const before = { ...editor.draft.value }
  editor.setHeaderType('personal')
  expect(editor.draft.value).toMatchObject({ invoiceType: 'normal', taxNumber: '', phone: '' })
  editor.setHeaderType('enterprise')
  expect(editor.draft.value).toEqual(before)
})

it.each([
  ['the newest title is not known', () => Promise.reject(new Error('offline')), 'Bank'],
  ['somebody else has taken out what it needs', async () => [title(2, { companyPhone: '021555' })], ''],
])('sends no title while %s, and keeps what was typed', async (_name, readAgain, bank) => {
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const filled = { bankName: 'Bank', bankAccount: '12345678', companyPhone: '021555' }
  getTitles.mockResolvedValueOnce([title(2, filled)])
  const { editor, titles, view } = await openForm()
  editor.edit(titles.chosen.value!, 'headerPicker')
  // With the bank details and phone that are already saved, this makes the draft complete for a
  // special VAT invoice, so only the read below can stop it.
  Object.assign(editor.draft.value, { invoiceType: 'vat', address: 'Quay 1' })
  getTitles.mockImplementationOnce(readAgain)
  await editor.save()
  expect(updateTitle).not.toHaveBeenCalled()
  expect([view.value, editor.saving.value]).toEqual(['editHeader', false])
  // If the read fails, the draft stays as it was, with its bank. If it succeeds, the bank that
  // somebody else removed is gone from the draft too, which shows why it can't be sent.
  expect(editor.draft.value).toMatchObject({ invoiceType: 'vat', address: 'Quay 1', bank })
})

it.each(['new', 'saved'])(
  'leaves no %s title to whoever takes over while titles are read again',
  async (kind) => {
    const { editor, props, titles } = await openForm()
    if (kind === 'new') editor.add()
    else editor.edit(titles.chosen.value!, 'headerPicker')
    Object.assign(editor.draft.value, { name: 'Harbour', taxNumber: '91310000MA1FL8XW2K' })
    const create = vi.spyOn(invoiceApi, 'createTitle').mockClear().mockResolvedValue(title(4))
    const saved = editor.save()
    // The owner changes while save still waits for the titles. The watcher on the scope runs
    // synchronously, so save finds its hold ended and sends nothing.
    props.accountType = 'enterprise'
    await saved
    expect([updateTitle.mock.calls, create.mock.calls]).toEqual([[], []])
  },
)

it('shows nothing of a former owner, not even an answer that was on its way', async () => {
  const { application, orders, props, titles, view } = await openForm()
  let accept!: (result: object) => void
  apply.mockReturnValueOnce(new Promise((resolve) => (accept = resolve)))
  const submitted = application.submit()
  // Both loads for the new owner fail, so empty lists can only mean that the old ones were
  // cleared, not that new ones replaced them.
  getOrders.mockRejectedValueOnce(new Error('offline'))
  getTitles.mockRejectedValueOnce(new Error('offline'))
  props.accountType = 'enterprise'
  // The answer for the former owner arrives now. It must neither show the success view nor a
  // toast.
  accept({})
  await submitted
  expect([view.value, orders.rows.value, titles.chosen.value, application.email.value]).toEqual([
    'select',
    [],
    undefined,
    '',
  ])
  expect(toast.success).not.toHaveBeenCalled()
})

it.each([
  ['personal', 'enterprise', null],
  ['enterprise', 'enterprise', 7],
  ['enterprise', 'personal', null],
] as const)(
  'asks for %s files from the %s workspace with the organisation %s',
  async (owner, workspace, sent) => {
    // An organisation is set in all three cases, but it may be sent only if both the files and the
    // workspace belong to an enterprise.
    useAccountContextStore().$patch({ currentContextType: workspace, currentEnterpriseAccountId: 7 })
    const get = vi.spyOn(request, 'get').mockResolvedValue([])
    await invoiceApi.getFiles(1, owner)
    expect(get.mock.lastCall?.[1]?.accountContextSnapshot).toBe(sent)
  },
)
