import { AxiosError } from 'axios'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, reactive, ref } from 'vue'
import { CaptchaError, type CaptchaOutcome } from '@/kit/captcha'
import { toast } from '@/kit/toast'
import { useAccountContextStore } from '@/core/account'
import { type FakeAnswer, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { t } from '@/locales'
import { validateOrganizationName } from './organisationName'
import { useCreateOrganisation } from './useCreateOrganisation'

/**
 * Reactive, because the composable watches for a busy workspace; a change to a plain object would
 * go unnoticed.
 */
const task = reactive({ taskStatus: 'idle' })
const visited: string[] = []

// Vitest hoists this call above the imports, so `task` may only be read inside the inner function,
// which runs once the constant exists.
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => task) as never,
}))
vi.mock(import('vue-router'), async (original) => ({
  ...(await original()),
  useRouter: (() => ({
    // With the route present, a missing visit has to come from the flow itself.
    hasRoute: () => true,
    push: (to: { name: string }) => visited.push(to.name),
  })) as never,
}))

/**
 * The new id is the number 7 here and the text '7' in the list below, so entering account 507
 * depends on matching the two across types.
 */
const CREATED = ok({ enterpriseId: 7 })
const LISTED = ok({ contexts: [{ contextType: 'enterprise', enterpriseId: '7', enterpriseAccountId: 507 }] })

const isOpen = ref(true)
let toasts: unknown[]
let scope: ReturnType<typeof effectScope>

beforeEach(() => {
  setActivePinia(createPinia())
  task.taskStatus = 'idle'
  isOpen.value = true
  visited.length = 0
  toasts = []
  // Plays the part of the component's lifetime: stopping it ends the watchers and runs the
  // composable's disposal hook.
  scope = effectScope()
  for (const kind of ['success', 'warning', 'error'] as const) {
    vi.spyOn(toast, kind).mockImplementation((message) => toasts.push(message) as never)
  }
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

/**
 * By default the challenge yields undefined, which lets the request go out without a token; null
 * would mean that the user dismissed it.
 */
function submit(verify: () => Promise<CaptchaOutcome> = async () => undefined): Promise<void> {
  return scope.run(() => useCreateOrganisation({ isOpen, verify, onCreated: () => {} }))!.submit('Acme')
}
const workspace = () => useAccountContextStore().currentEnterpriseAccountId

// Lengths count after trimming: ' A ' comes down to one character and is too short. The full-width
// first letter of 'Ａcme' lies outside the permitted ranges.
it.each([
  ['  ', 'createOrg.nameRequired'],
  [' A ', 'createOrg.nameTooShort'],
  ['A'.repeat(51), 'createOrg.nameTooLong'],
  ['Two  blanks', 'createOrg.nameInvalidFormat'],
  ['Acme!', 'createOrg.nameInvalidFormat'],
  ['Ａcme', 'createOrg.nameInvalidFormat'],
  ['  北方 R&D (East) Co._-  ', null],
])('judges the name %j: %s', (name, verdict) => {
  expect(validateOrganizationName(name)).toBe(verdict)
})

it('sends the token from the present workspace, and enters the new one', async () => {
  useAccountContextStore().switchToEnterprise(501)
  const { calls, header } = fakeService(CREATED, LISTED)
  await submit(async () => 'token')
  expect(JSON.parse(calls[0]!.data)).toEqual({ name: 'Acme', money: 0, captchaVerifyParam: 'token' })
  // The request names the workspace it was sent from, although the store has moved on to 507 by
  // now.
  expect(header('X-Account-Context')).toBe('501')
  expect([workspace(), isOpen.value, visited]).toEqual([507, false, ['organization']])
})

// Each interruption happens inside `verify`, so a valid token still comes back. The flow has to
// notice the change afterwards and stop before the request.
it.each<[string, () => unknown]>([
  ['the dialog is closed', () => (isOpen.value = false)],
  ['the page is left', () => scope.stop()],
  ['a task starts', () => (task.taskStatus = 'starting')],
  ['the workspace changes', () => useAccountContextStore().switchToEnterprise(501)],
])('sends and says nothing when, during the challenge, %s', async (_name, interrupt) => {
  const { calls } = fakeService(CREATED)
  await submit(async () => {
    interrupt()
    return 'token'
  })
  expect([calls, toasts]).toEqual([[], []])
})

it.each<[string, () => Promise<CaptchaOutcome>, string[], number]>([
  ['a dismissed challenge', async () => null, [], 0],
  ['a failed challenge', () => Promise.reject(new CaptchaError('captchaFailed')), ['captchaFailed'], 0],
  ['a refusal', async () => undefined, ['createFailed'], 1],
])('stays open after %s', async (_name, verify, messages, requests) => {
  const { calls } = fakeService(refused(5001, 'No'))
  await submit(verify)
  expect(toasts).toEqual(messages.map((key) => t(`createOrg.${key as 'createFailed'}`)))
  expect([isOpen.value, calls.length]).toEqual([true, requests])
})

// The switch happens while the request is being answered, when the watcher no longer aborts. Only
// the comparison of owners after the answer keeps the flow from entering 507.
it('drops an answer for a workspace that was left meanwhile', async () => {
  fakeService((): FakeAnswer => {
    useAccountContextStore().switchToEnterprise(501)
    return CREATED
  }, LISTED)
  await submit()
  expect([workspace(), toasts, visited]).toEqual([501, [], []])
})

it('reports the success and stays where it is when the workspaces cannot be loaded', async () => {
  fakeService(CREATED, { status: 500 })
  await submit()
  expect([workspace(), isOpen.value, visited]).toEqual([null, false, []])
  expect(toasts).toEqual([t('createOrg.createSuccess')])
})

// After a network error the organisation may exist all the same. The list is read again without
// `submit` waiting for it, hence the polling.
it('lists an organisation that was created without an answer', async () => {
  fakeService(() => Promise.reject(new AxiosError('', AxiosError.ERR_NETWORK)), LISTED)
  await submit()
  await expect.poll(() => useAccountContextStore().enterpriseContexts.length).toBe(1)
})
