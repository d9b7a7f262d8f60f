/*
 * Checks how unsaved field texts are stored, offered again and removed, by acting as one or more
 * windows that open a draft for the same thing. Each test starts with a fake clock, empty storages
 * and account 7 signed in, because drafts belong to an account and region. A window passes its
 * whole set of changes to keep, and a later openDraft shows what is on offer. Tests that look into
 * the storage itself first let the timers run or send pagehide, since writing may be delayed.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAuthStore } from '../account/authStore'
import { tokenOf } from '../http/testing/fakeService'
import { type Changes, forgetDrafts, openDraft, removeOldDrafts } from './draft'

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * A null id signs out: the token becomes null with it.
 */
const signInAs = (id: string | null, region = 'global'): void =>
  useAuthStore().syncCredentials({ version: 1, token: id && tokenOf({ id }), userId: id, region })
const typed = (texts: Record<string, string>): Changes =>
  Object.fromEntries(Object.entries(texts).map(([name, to]) => [name, { from: 'as it was', to }]))
/**
 * Opens a new draft on each call, so it sees what a window opened at that moment would be offered.
 */
const earlier = (thing = 'record:1') => openDraft(thing).earlier?.changes

/** What a window does after some time, so that it is the newest. */
function type(window: ReturnType<typeof openDraft>, texts: Record<string, string>): void {
  // The fake clock stands still by itself; without this step two windows would type at the same
  // instant and neither would be newer.
  vi.advanceTimersByTime(1000)
  window.keep(typed(texts))
}

beforeEach(() => {
  vi.useFakeTimers({ now: DAY_MS * 100 })
  localStorage.clear()
  sessionStorage.clear()
  // The store behind signInAs needs an active Pinia, so this has to come first.
  setActivePinia(createPinia())
  signInAs('7')
})
afterEach(() => {
  // Writes still waiting run while the fake clock is in place, before the real timers return.
  vi.runAllTimers()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

it('is written while the person types on, and with the page that goes', () => {
  const draft = openDraft('record:1')
  // Ten changes 100 ms apart leave no pause. A delay that began anew with each key would have
  // written nothing by the end.
  for (let key = 0; key < 10; key++) {
    draft.keep(typed({ a: `text ${key}` }))
    vi.advanceTimersByTime(100)
  }
  expect(JSON.stringify(localStorage)).toContain('text ')
  draft.keep(typed({ a: 'last words' }))
  // No time has passed since the last change, so only the event can have caused this write.
  window.dispatchEvent(new Event('pagehide'))
  expect(JSON.stringify(localStorage)).toContain('last words')
})

it('is offered for the same thing to the same account, and to nobody else', () => {
  openDraft('record:1').keep(typed({ a: 'mine' }))
  // The other two names are a longer and a shorter form of 'record:1', which a comparison by
  // prefix would confuse with it.
  expect([earlier(), earlier('record:12'), earlier('record')]).toEqual([
    typed({ a: 'mine' }),
    undefined,
    undefined,
  ])
  for (const [id, region] of [['8'], ['7', 'cn'], [null]] as const) {
    signInAs(id, region)
    expect(earlier()).toBeUndefined()
  }
  // The loop ended signed out, so this draft has no account and must not replace the one of
  // account 7.
  openDraft('record:1').keep(typed({ a: 'nobody’s' }))
  signInAs('7')
  expect(earlier()).toEqual(typed({ a: 'mine' }))
})

it('has the newest words of each field, whichever window they were typed in', () => {
  const [old, young] = [openDraft('record:1'), openDraft('record:1')]
  type(old, { a: 'old', b: 'old' })
  type(young, { a: 'young' })
  // Repeats a and b unchanged and adds c. The repeated a doesn't count as newly typed, so the
  // other window's 'young' stays the newest.
  type(old, { a: 'old', b: 'old', c: 'old' })
  expect(earlier()).toEqual(typed({ a: 'young', b: 'old', c: 'old' }))
})

it('stays in its tab when others must not be able to read it', () => {
  const open = () => openDraft('title:1', { isForTab: true })
  type(open(), { account: '12345678' })
  vi.runAllTimers()
  expect(JSON.stringify(localStorage)).not.toContain('12345678')
  expect(open().earlier?.changes).toEqual(typed({ account: '12345678' }))
  open().clear()
  expect(sessionStorage).toHaveLength(0)
})

it('goes at the start when an older version has left a bank account for all to read', () => {
  type(openDraft('invoice-title:1'), { account: '12345678' })
  vi.runAllTimers()
  removeOldDrafts()
  expect(localStorage).toHaveLength(0)
})

it('goes once it is saved or taken back, but not with what another window has typed since', () => {
  const other = openDraft('record:1')
  type(other, { a: 'first' })
  const taken = openDraft('record:1')
  type(taken, { a: 'first', b: 'more' })
  // An empty set of changes means that all was taken back; it also removes the equal text that the
  // other window had left.
  type(taken, {})
  expect(earlier()).toBeUndefined()

  type(other, { a: 'first' })
  // Opened before c was typed, so clearing it may remove only what it could know of.
  const discarded = openDraft('record:1')
  type(other, { a: 'first', c: 'meanwhile' })
  vi.runAllTimers()
  discarded.clear()
  expect(earlier()).toEqual(typed({ a: 'first', c: 'meanwhile' }))
})

it('outlives a sign-out, but not its account', () => {
  const draft = openDraft('record:1')
  type(draft, { a: 'mine' })
  signInAs(null)
  expect(draft.isKept()).toBe(true)
  forgetDrafts('global:7')
  expect(draft.isKept()).toBe(false)
})

it.each(['full', 'denied'])('lasts as long as the page while the storage is %s', (state) => {
  const draft = openDraft('record:1')
  type(draft, { a: 'stored' })
  vi.runAllTimers()
  const refuse = () => {
    throw new DOMException('', 'QuotaExceededError')
  }
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(refuse)
  // When full, the older 'stored' can still be read and must lose to the newer text; when denied,
  // reading fails too.
  if (state === 'denied') vi.spyOn(Storage.prototype, 'getItem').mockImplementation(refuse)
  type(draft, { a: 'not stored' })
  const again = openDraft('record:1')
  expect(again.earlier?.changes).toEqual(typed({ a: 'not stored' }))
  again.clear()
  vi.restoreAllMocks()
  // With the storage working again, the older stored text must not come back after the clear.
  expect(earlier()).toBeUndefined()
})

it('goes after a month, and the oldest first when drafts take too much room', () => {
  type(openDraft('record:1'), { a: 'forgotten' })
  vi.advanceTimersByTime(31 * DAY_MS)
  const long = 'x'.repeat(400_000)
  // Two drafts of 400,000 characters fit, a third does not, so record 2 goes as the oldest. Record
  // 1 is already past its month.
  for (const id of [2, 3, 4]) type(openDraft(`record:${id}`), { a: long })
  // Valid JSON, but not in the form of a draft: it is not offered, and the final count of two
  // shows that it was removed.
  localStorage.setItem('rovuze_draft|global:7|record:5|x', '{"a": 1}')
  expect([1, 2, 3, 4, 5].map((id) => earlier(`record:${id}`) !== undefined)).toEqual([
    false,
    false,
    true,
    true,
    false,
  ])
  expect(localStorage).toHaveLength(2)
})
