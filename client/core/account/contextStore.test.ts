/*
 * Checks which workspace is current, how a refused organisation is left, and how invitations are
 * offered. Routing and notices go through `accountPort`, connected to spies here, and each test
 * fakes the service calls it needs. Timers are faked throughout, so quiet periods and intervals
 * are stepped through to the millisecond. Where the order of answers matters, a test holds the
 * promises and settles them itself.
 */
import { createPinia, disposePinia, type Pinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { request } from '../http/client'
import { connectPort } from '@/core/port'
import { useAccountContextStore } from './contextStore'
import { useEnterpriseInvitationStore } from './invitationStore'
import { createPersistence } from './persistence'
import { accountPort } from './ports'
import type { AccountContext } from './types'
import { UserApi } from './userApi'
import { useUiStore } from '../ui/uiStore'
import { enterpriseInvitationApi } from './invitationApi'
import * as signedIn from '../credentials/currentToken'

const HOME: AccountContext = { contextType: 'personal' }
const ACME: AccountContext = { contextType: 'enterprise', enterpriseAccountId: 1, enterpriseName: 'Acme' }
const BRIO: AccountContext = { contextType: 'enterprise', enterpriseAccountId: 2, enterpriseName: 'Brio' }

/**
 * Builds a list as the service sends it, with `null` for the personal workspace. `answer(2, HOME,
 * BRIO)` marks Brio as current and Home not. Home is passed in every list, so only a second entry
 * means that there is an organisation.
 */
const answer = (currentId: number | null, ...contexts: AccountContext[]) => ({
  currentContextType: currentId === null ? ('personal' as const) : ('enterprise' as const),
  currentEnterpriseAccountId: currentId,
  contexts: contexts.map((context) => ({
    ...context,
    current: (context.enterpriseAccountId ?? null) === currentId,
  })),
  hasEnterpriseAccount: contexts.length > 1,
})

let pinia: Pinia
const toast = vi.fn<typeof accountPort.toast>()
const replaceWithHome = vi.fn<() => void>()

beforeEach(() => {
  vi.useFakeTimers()
  pinia = createPinia()
  setActivePinia(pinia)
  // Makes the client look signed in without a credential in storage.
  vi.spyOn(signedIn, 'currentToken').mockReturnValue('token')
  connectPort(accountPort, {
    toast,
    replaceWithHome,
    currentRoute: () => ({ name: 'home', path: '/global' }),
  })
})
afterEach(() => {
  disposePinia(pinia)
  vi.useRealTimers()
  vi.restoreAllMocks()
  // `toast` and `replaceWithHome` live as long as the module, so their calls have to be forgotten
  // or they would count in the next test.
  vi.clearAllMocks()
})

describe('the workspace', () => {
  // The columns are the workspace chosen here, the service's answer and the one that must hold.
  // The service names Brio in every row, but that counts only when the chosen organisation is
  // missing from the list.
  it.each([
    ['keeps the one chosen here', 1, answer(2, HOME, ACME, BRIO), 1],
    ['takes the service’s when the chosen one is gone', 1, answer(2, HOME, BRIO), 2],
    ['stays personal', null, answer(2, HOME, BRIO), null],
  ])('%s when the list is loaded', async (_name, chosen, loaded, expected) => {
    vi.spyOn(UserApi, 'getAccountContexts').mockResolvedValue(loaded)
    const store = useAccountContextStore()
    if (chosen !== null) store.switchToEnterprise(chosen)
    const seen: unknown[] = []
    // With `sync` each single change is seen. The default would bundle them and hide a short
    // detour.
    store.$subscribe(() => seen.push(store.currentEnterpriseAccountId), { flush: 'sync' })
    await store.fetchAccountContexts()
    expect(store.currentEnterpriseAccountId).toBe(expected)
    expect(store.currentContext?.enterpriseAccountId ?? null).toBe(expected)
    expect(store.currentEnterpriseAccount?.enterpriseAccountId ?? null).toBe(expected)
    // Nobody sees the service's choice on the way to the one that holds.
    expect(new Set(seen)).toEqual(new Set([chosen, expected]))
  })

  it('can be held by whoever is in the middle of something', () => {
    const store = useAccountContextStore()
    const refuse = vi.fn<() => boolean>(() => true)
    store.registerSwitchBlocker(refuse)
    // The workspace is personal already, so there is nothing to switch and the blocker isn't
    // asked.
    expect(store.switchToPersonal()).toBe(true)
    expect(refuse).not.toHaveBeenCalled()
    expect([store.switchToEnterprise(1), store.isEnterpriseContext]).toEqual([false, false])
    // `force` goes past the blocker, although it still refuses.
    expect([store.switchToEnterprise(1, { force: true }), store.isEnterpriseContext]).toEqual([true, true])
  })

  it('is the one that was chosen last, also when another window chose while this one kept its own', async () => {
    const id = 'accountContext'
    onTestFinished(() => localStorage.removeItem(id))
    pinia.use(createPersistence())
    createApp({}).use(pinia)
    const store = useAccountContextStore()
    const chooseElsewhere = (accountId: number): void => {
      const record = { currentContextType: 'enterprise', currentEnterpriseAccountId: accountId }
      localStorage.setItem(id, JSON.stringify(record))
      // Browsers send this event only to the other windows, so a write made here has to be
      // announced by hand.
      window.dispatchEvent(new StorageEvent('storage', { key: id }))
    }
    store.isKept = true
    chooseElsewhere(1)
    await nextTick()
    // While `isKept` is set, the choice made elsewhere is not taken over.
    expect(store.currentEnterpriseAccountId).toBe(null)
    store.switchToEnterprise(2)
    await nextTick()
    // Letting go must not bring back the 1 from the other window, because 2 was chosen after it.
    // The storage has to agree, or the next start would open the wrong workspace.
    store.isKept = false
    await nextTick()
    expect(store.currentEnterpriseAccountId).toBe(2)
    expect(JSON.parse(localStorage.getItem(id)!)).toMatchObject({ currentEnterpriseAccountId: 2 })
  })

  it('drops answers for an account that has gone, and older ones that come late', async () => {
    const answers: ((value: ReturnType<typeof answer>) => void)[] = []
    vi.spyOn(UserApi, 'getAccountContexts').mockImplementation(
      () => new Promise((resolve) => answers.push(resolve)),
    )
    const store = useAccountContextStore()
    const foreign = store.fetchAccountContexts()
    store.reset()
    const older = store.fetchAccountContexts()
    const newer = store.fetchAccountContexts()
    // The answers arrive in the order foreign, newer, older. The first belongs to the time before
    // `reset` and rejects; the last holds no organisation and would empty the list if it still
    // counted.
    answers[0]?.(answer(null, HOME, ACME, BRIO))
    answers[2]?.(answer(null, HOME, BRIO))
    answers[1]?.(answer(null, HOME))
    await expect(foreign).rejects.toThrow('identity_changed')
    await Promise.all([older, newer])
    expect(store.enterpriseContexts).toMatchObject([BRIO])
  })
})

describe('a refused organisation', () => {
  it('is left with one notice, however many requests fail', async () => {
    const reload = vi.spyOn(request, 'get').mockResolvedValue(answer(null, HOME))
    const store = useAccountContextStore()
    store.switchToEnterprise(1)
    // The first call sets `isBusy` before it awaits anything, so the other two return at once,
    // with neither a notice nor a reload.
    await Promise.all([1, 2, 3].map(() => store.handleEnterpriseAccountNotFound('gone')))
    expect(store.isEnterpriseContext).toBe(false)
    expect(toast.mock.calls).toEqual([['warning', { message: 'gone' }]])
    expect(reload).toHaveBeenCalledOnce()
    // The quiet time is 2000 ms: after 1999 a new refusal is still swallowed, and one more
    // millisecond lets the next one through.
    vi.advanceTimersByTime(1999)
    await store.handleNoPermission('no')
    expect(toast).toHaveBeenCalledOnce()
    vi.advanceTimersByTime(1)
    await store.handleNoPermission('no')
    expect(toast).toHaveBeenCalledTimes(2)
  })

  // Without permission any account page but home is left, while the call guest and the
  // speech-share viewer stay. When the organisation is not found only its own pages are left:
  // `/global/team` by its route name, the costs page by `/organization` in its path.
  it.each([
    ['no permission', 'home', '/global', false],
    ['no permission', 'transTask', '/global/records', true],
    ['no permission', 'callLinkGuest', '/global/call/abc', false],
    ['no permission', 'speechShareViewer', '/global/speech-share/abc', false],
    ['not found', 'transTask', '/global/records', false],
    ['not found', 'organization', '/global/team', true],
    ['not found', 'costs', '/global/organization/costs', true],
  ])('with %s on the page %s %s leads home: %s', async (kind, name, path, leaves) => {
    vi.spyOn(request, 'get').mockResolvedValue(answer(null, HOME))
    // Replaces the route alone; the spies from the setup stay connected.
    connectPort(accountPort, { currentRoute: () => ({ name, path }) })
    const store = useAccountContextStore()
    await (kind === 'not found' ? store.handleEnterpriseAccountNotFound('') : store.handleNoPermission(''))
    expect(replaceWithHome).toHaveBeenCalledTimes(leaves ? 1 : 0)
  })
})

describe('invitations', () => {
  const invitation = (id: number, expired = false) => ({
    id,
    enterpriseId: id,
    enterpriseName: `E${id}`,
    expired,
  })

  it('are offered one after the other', async () => {
    const load = vi
      .spyOn(enterpriseInvitationApi, 'getPendingInvitations')
      .mockResolvedValue([invitation(1), invitation(2, true), invitation(3)])
    const store = useEnterpriseInvitationStore()
    const ui = useUiStore()
    await store.checkPendingInvitations()
    // Invitation 2 has expired and is neither counted nor offered, so 3 follows 1.
    expect([ui.showEnterpriseInvitationModal, store.pendingInvitationCount]).toEqual([true, 2])
    store.handleCurrentInvitation()
    expect([ui.showEnterpriseInvitationModal, store.currentInvitation?.id]).toEqual([true, 3])
    store.handleCurrentInvitation()
    expect([ui.showEnterpriseInvitationModal, store.currentInvitation]).toEqual([false, null])

    // Unforced checks are five minutes apart. At 299_999 ms nothing is loaded, `true` loads
    // anyway, and 300_000 ms later a plain check loads again, which makes three.
    vi.advanceTimersByTime(299_999)
    await store.checkPendingInvitations()
    expect(load).toHaveBeenCalledTimes(1)
    await store.checkPendingInvitations(true)
    vi.advanceTimersByTime(300_000)
    await store.checkPendingInvitations()
    expect(load).toHaveBeenCalledTimes(3)
  })

  it('that were put off stay quiet when another one arrives', async () => {
    const load = vi.spyOn(enterpriseInvitationApi, 'getPendingInvitations')
    const store = useEnterpriseInvitationStore()
    const ui = useUiStore()
    async function check(...ids: number[]) {
      load.mockResolvedValue(ids.map((id) => invitation(id)))
      await store.checkPendingInvitations(true)
      // Gives the id on offer, or `false` while the dialog is closed.
      return ui.showEnterpriseInvitationModal && store.currentInvitation?.id
    }
    expect(await check(1, 2)).toBe(1)
    store.closeInvitationDialog()
    // Closing put off 1 and 2, so the same list stays quiet. When 3 joins them the dialog opens on
    // it directly, and not on 1.
    expect([await check(1, 2), await check(1, 2, 3)]).toEqual([false, 3])
    store.handleCurrentInvitation()
    // With 3 handled the dialog closes again, but the two that were put off still count as
    // pending.
    expect([ui.showEnterpriseInvitationModal, store.pendingInvitationCount]).toEqual([false, 2])
  })

  it('of the account before are not shown to the next one', async () => {
    let reply = (_list: ReturnType<typeof invitation>[]): void => undefined
    vi.spyOn(enterpriseInvitationApi, 'getPendingInvitations').mockImplementationOnce(
      () => new Promise((resolve) => (reply = resolve)),
    )
    const store = useEnterpriseInvitationStore()
    const check = store.checkPendingInvitations()
    // The reset comes between the question and its answer. The late list belongs to the account
    // before, so it must neither be counted nor open the dialog.
    store.reset()
    reply([invitation(1)])
    await check
    expect([store.pendingInvitationCount, useUiStore().showEnterpriseInvitationModal]).toEqual([0, false])
  })
})
