/*
 * Checks the member directory, its row rules, the name editor and the usage limit forms against
 * scripted answers. Composables run in a shared effect scope that is stopped after each test, and
 * fakeService() hands out answers in order while recording the calls. Several tests hold an answer
 * back by keeping its resolve function, which lets them choose what happens between request and
 * reply. Returns to the page are played by dispatching `visibilitychange` or `online`, and the
 * number of recorded calls shows whether something was asked again.
 */
import { AxiosError } from 'axios'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { loadOnReturn } from '@/core/http'
import { type FakeAnswer, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { EnterpriseMemberRole } from '@shared/service/organisation'
import { enterpriseApi } from '../enterpriseApi'
import { costsApi } from '../report/costsApi'
import { useReport } from '../report/useReport'
import { useLimitForm } from './dialogs/useLimitForm'
import { mayViewUsage, memberInitials, removalOf, roleChoices } from './memberRules'
import { useNameEditor } from './table/useNameEditor'
import { useDefaultLimit } from './useDefaultLimit'
import { useMemberDirectory } from './useMemberDirectory'

const { OWNER, ADMIN, MEMBER } = EnterpriseMemberRole
const joined = (role: number) => ({ enterpriseAccountId: 5, memberStatus: 'joined', role })
/**
 * Has no enterpriseAccountId, so usage can't be viewed and removalOf() falls back on the
 * invitation's id.
 */
const invited = { invitationId: 9, invitationStatus: 4, memberStatus: 'pending', role: MEMBER }
/**
 * The total is given apart from the records, so a page can claim more members than it carries, or
 * none of those it counts.
 */
const pageOf = (total: number, ...emails: string[]) =>
  ok({ total, records: emails.map((email) => ({ email })) })

let scope: ReturnType<typeof effectScope>
beforeEach(() => {
  setActivePinia(createPinia())
  scope = effectScope()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  // Stopping the scope disposes of the composables, so that events dispatched by the next test
  // don't reach this one's.
  scope.stop()
  vi.restoreAllMocks()
})

it.each([
  ['the owner with an administrator', joined(ADMIN), OWNER, [ADMIN, MEMBER], true, 'member'],
  ['the owner with themselves', joined(OWNER), OWNER, [], true, null],
  ['an administrator with a member', joined(MEMBER), ADMIN, [ADMIN], true, 'member'],
  ['an administrator with another', joined(ADMIN), ADMIN, [], true, 'member'],
  ['a member with another', joined(MEMBER), MEMBER, [], false, 'member'],
  ['the owner with an invitation that ran out', invited, OWNER, [], false, 'invitation'],
])('offers the right things to %s', (_name, row, role, ...offered) => {
  // In the order of the table: role choices, whether usage may be viewed, kind of removal.
  expect([roleChoices(row, role), mayViewUsage(row, role), removalOf(row)]).toEqual(offered)
})

it('takes initials from the first and the last word', () => {
  // A middle word is skipped, an email stands in for a missing name, and a row with nothing shows
  // the dash.
  const rows = [{ displayName: ' ada de  lovelace' }, { email: 'bo@b.co' }, { displayName: '𠮷田 遥' }, {}]
  expect(rows.map(memberInitials)).toEqual(['AL', 'B', '𠮷遥', '—'])
})

it('moves to the last page when its own has gone', async () => {
  // Eleven members make two pages of ten. By the time page 2 is asked for only ten are left, so
  // the directory steps back and asks for page 1, the third call.
  const service = fakeService(pageOf(11, 'a'), pageOf(10), pageOf(10, 'a'))
  const directory = scope.run(() => useMemberDirectory(() => 7))!
  await vi.waitUntil(() => directory.state.value === 'ready')
  await directory.goTo(2)
  expect(service.calls.map(({ params }) => params.pageNum)).toEqual([1, 2, 1])
  expect([directory.page.value, directory.members.value.length]).toEqual([1, 1])
})

it('reads who has joined meanwhile on a return to the page, and keeps what it shows until it knows', async () => {
  fakeService(pageOf(1, 'pending'), { status: 500 }, pageOf(1, 'joined'))
  const directory = scope.run(() => useMemberDirectory(() => 7))!
  await vi.waitUntil(() => directory.state.value === 'ready')
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'))
  comeBack()
  // A failed refresh changes nothing visible, so there is no state to wait for, just time in which
  // a wrong change would show.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect([directory.state.value, directory.members.value]).toEqual(['ready', [{ email: 'pending' }]])
  // The failure left the directory marked as possibly outdated, and this return reads it
  // successfully.
  comeBack()
  await vi.waitUntil(() => directory.members.value[0]?.email === 'joined')
})

it('asks again who has changed once an outage is over that the browser didn’t notice', async () => {
  // Before the directory is made, so that the timers it starts are the fake ones.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let [isLost, email] = [false, 'before']
  // A function is evaluated at each call, so flipping the two variables changes later answers.
  fakeService(() => (isLost ? Promise.reject(new AxiosError('', AxiosError.ERR_NETWORK)) : pageOf(1, email)))
  const directory = scope.run(() => useMemberDirectory(() => 7))!
  await vi.advanceTimersByTimeAsync(10)
  isLost = true
  // Fails and leaves the rows as they are, with `mayBeOutdated` set.
  await directory.refresh()
  await vi.advanceTimersByTimeAsync(10)
  ;[isLost, email] = [false, 'after']
  // No event is dispatched here: passing time alone has to bring the new attempt.
  await vi.advanceTimersByTimeAsync(3000)
  expect(directory.members.value).toEqual([{ email: 'after' }])
})

it('keeps saying that a search finds nobody while it asks anew', async () => {
  const service = fakeService(pageOf(0))
  const directory = scope.run(() => useMemberDirectory(() => 7))!
  await vi.waitUntil(() => directory.state.value === 'ready')
  document.dispatchEvent(new Event('visibilitychange'))
  await new Promise((resolve) => setTimeout(resolve, 20))
  // The first load and one refresh. On page 1 an empty answer is taken as it is; falling back to
  // load() would make a third call and show the loading state.
  expect(service.calls).toHaveLength(2)
})

it('shows a saved name in rows that were read anew meanwhile, but not the one that was read before', async () => {
  const [page] = [ok({ total: 1, records: [{ enterpriseAccountId: 5, displayName: 'Bo' }] })]
  let answerLast!: (answer: FakeAnswer) => void
  // Two reads are answered at once, the third is held open, and the last answer is for saving the
  // name.
  fakeService(page, page, () => new Promise((resolve) => (answerLast = resolve)), ok(null))
  const directory = scope.run(() => useMemberDirectory(() => 7))!
  await vi.waitUntil(() => directory.state.value === 'ready')
  const edited = directory.members.value[0]!
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'))
  comeBack()
  // Wait until the refresh has put new objects in place. `edited` is then no longer the row shown,
  // so the saved name must find its row by account id.
  await vi.waitUntil(() => directory.members.value[0] !== edited)
  comeBack()
  // Set once the third read is under way, which makes it older than the save that follows.
  await vi.waitUntil(() => answerLast)
  await directory.saveMemberDisplayName(edited, 'Bo Lindgren')
  // Still carries "Bo". The save has cancelled this read, so it must not overwrite the new name.
  answerLast(page)
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(directory.members.value[0]?.displayName).toBe('Bo Lindgren')
})

it('searches once for fast typing, and drops an answer to what stood there before', async () => {
  let answerFirst!: (answer: FakeAnswer) => void
  const service = fakeService(() => new Promise((resolve) => (answerFirst = resolve)), pageOf(1, 'bo'))
  const directory = scope.run(() => useMemberDirectory(() => 7))!
  await vi.waitUntil(() => answerFirst)
  directory.searchFor('b')
  directory.searchFor('bo ')
  // Belongs to the empty search. searchFor() has cancelled that load, so "ann" must not appear.
  answerFirst(pageOf(2, 'ann', 'bo'))
  // The longer limit leaves room for the typing delay before the search is sent.
  await vi.waitUntil(() => directory.state.value === 'ready', 5000)
  expect(directory.members.value).toEqual([{ email: 'bo' }])
  // An empty search is sent as no name at all, "bo " is trimmed, and "b" was never sent because
  // its timer was cleared.
  expect(service.calls.map(({ params }) => params.name)).toEqual([undefined, 'bo'])
})

it('learns the usual limit once the service can be reached', async () => {
  fakeService(ok({}))
  vi.spyOn(enterpriseApi, 'getUsageLimit')
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ memberMonthlyUsageLimit: 90 })
  const { hours } = scope.run(() => useDefaultLimit(() => 7))!
  // Lets the first attempt fail before the event. Until then `mayComeLater` is false and the
  // return would be ignored.
  await new Promise((resolve) => setTimeout(resolve))
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(hours.value).toBe(90))
})

it('asks once for what the service refuses, and not at each return to the page', async () => {
  const service = fakeService(refused(403, 'Only the owner may see this'))
  const alert = scope.run(() => {
    useDefaultLimit(() => 7)
    const report = useReport('', costsApi.getBalanceAlertConfig)
    loadOnReturn(() => report.mayComeLater.value, report.load)
    return report
  })!
  await alert.load()
  document.dispatchEvent(new Event('visibilitychange'))
  await new Promise((resolve) => setTimeout(resolve, 20))
  // One call for the limit and one for the report. Both were refused, so the return to the page
  // adds none.
  expect([alert.state.value, service.calls.length]).toEqual(['error', 2])
})

it('saves a name of twenty characters, no more, and keeps it over a failure', async () => {
  const saveName = vi
    .fn<(member: object, name: string) => Promise<void>>()
    .mockRejectedValueOnce(new Error('offline'))
  const editor = scope.run(() => useNameEditor(saveName))!
  editor.start(joined(MEMBER))
  // Each of these characters takes two UTF-16 units. Twenty-one are one too many as the editor
  // counts them.
  editor.name.value = '𠮷'.repeat(21)
  await editor.save()
  expect(saveName).not.toHaveBeenCalled()
  // The spaces around don't count, which leaves exactly twenty. This save fails, and the editor
  // stays open with the name for the next attempt.
  editor.name.value = ` ${'𠮷'.repeat(20)} `
  await editor.save()
  expect([editor.hasFailed.value, editor.length.value]).toEqual([true, 20])
  await editor.save()
  expect([saveName.mock.lastCall?.[1], editor.member.value]).toEqual(['𠮷'.repeat(20), null])
})

it.each([
  ['refused', refused(1)],
  ['malformed', ok({ organizationMonthlyUsageLimit: 80, memberMonthlyUsageLimit: '120' })],
])('saves no limit on top of one that came %s', async (_name, answer) => {
  const service = fakeService(answer)
  const fetch = () => enterpriseApi.getMemberUsageLimit(5)
  const form = scope.run(() => useLimitForm({ isOpen: ref(true), fetch, fill() {}, onSaved() {} }))!
  await vi.waitUntil(() => form.error.value)
  // The limit was never read, so save() must not run its callback; a second recorded call would
  // mean that it did.
  await form.save(() => enterpriseApi.setMemberUsageLimit(5, null))
  expect(service.calls).toHaveLength(1)
})

it('saves nothing of the first member for a second whose limit could not be read', async () => {
  const isOpen = ref(true)
  const service = fakeService(
    ok({ organizationMonthlyUsageLimit: 80, memberMonthlyUsageLimit: 120 }),
    refused(1),
  )
  const fetch = () => enterpriseApi.getMemberUsageLimit(5)
  const form = scope.run(() => useLimitForm({ isOpen, fetch, fill() {}, onSaved() {} }))!
  await vi.waitUntil(() => form.isLoaded.value)
  isOpen.value = false
  // Closing needs a tick of its own: switched back within the same one, a watcher that isn't sync
  // would see no change.
  await nextTick()
  isOpen.value = true
  await vi.waitUntil(() => form.error.value)
  await form.save(() => enterpriseApi.setMemberUsageLimit(6, 120))
  // Both calls are reads. That the first opening had loaded must not let the second one save.
  expect(service.calls).toHaveLength(2)
})

it('tells, once it is closed, that a limit may have been saved without an answer', async () => {
  const [isOpen, onUnsure] = [ref(true), vi.fn<() => void>()]
  const options = { isOpen, fetch: async () => {}, fill() {}, onSaved() {}, onUnsure }
  const form = scope.run(() => useLimitForm(options))!
  await vi.waitUntil(() => form.isLoaded.value)
  // A network error leaves open whether the limit was stored. The form reports that through
  // onUnsure, but not before it closes.
  await form.save(() => Promise.reject(new AxiosError('', AxiosError.ERR_NETWORK)))
  expect(onUnsure).not.toHaveBeenCalled()
  isOpen.value = false
  await nextTick()
  expect(onUnsure).toHaveBeenCalledOnce()
})
