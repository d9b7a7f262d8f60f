/*
 * Runs the name field against a faked service and the account stores, and checks what becomes of
 * typed text when a save outlasts its tab, when an answer is lost, and when two fields are open
 * together. A field lives in an effect scope, and stopping that scope stands for leaving the tab.
 * The saved name reaches a field through the contexts of the account store, so a test changes it
 * by assigning other contexts there.
 */
import { AxiosError } from 'axios'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { type FakeAnswer, fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { useRename } from './useRename'

let scope = effectScope()

const contextsNamed = (enterpriseName: string) => [
  {
    contextType: 'enterprise' as const,
    enterpriseId: 7,
    enterpriseAccountId: 70,
    enterpriseName,
    current: true,
  },
]
/**
 * The second argument answers undefined, not null, so the captcha step lets the rename go on to
 * the service.
 */
function openField() {
  scope = effectScope()
  return scope.run(() =>
    useRename(
      () => 7,
      async () => undefined,
    ),
  )!
}

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 3 }), userId: '3', region: 'global' })
  useAccountContextStore().contexts = contextsNamed('Alder')
  // A real one would outlive the page.
  vi.spyOn(toast, 'success').mockReturnValue(undefined as never)
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

it.each([
  ['nothing', '', 'Cedar', false],
  ['another name', 'Birch House', 'Birch House', true],
])(
  'keeps no draft of a name saved after the tab was left, but %s typed since',
  async (_case, since, ...kept) => {
    // Set when the request goes out. Until the test calls it, the rename hangs between its request
    // and its answer.
    let answer: ((answer: FakeAnswer) => void) | undefined
    fakeService(
      () => new Promise<FakeAnswer>((resolve) => (answer = resolve)),
      ok({ hasEnterpriseAccount: true, contexts: contextsNamed('Birch') }),
    )
    const field = openField()
    field.name.value = 'Birch'
    const renaming = field.rename()
    // The request follows an awaited captcha step. Stopping the scope before it has gone out would
    // abort the rename, and nothing would be saved.
    await vi.waitUntil(() => answer)
    if (since) field.name.value = since
    scope.stop()
    answer!(ok())
    await renaming

    // A third name tells the cases apart: a field that shows Cedar has read the saved name, and
    // one that shows Birch House has resumed its draft.
    useAccountContextStore().contexts = contextsNamed('Cedar')
    const again = openField()
    expect([again.name.value, again.resumedFrom.value !== null]).toEqual(kept)
  },
)

it('takes a name for saved that the service has, though its answer was lost', async () => {
  useAccountContextStore().switchToEnterprise(70)
  fakeService(
    () => Promise.reject(new AxiosError('', AxiosError.ERR_NETWORK)),
    ok({ hasEnterpriseAccount: true, contexts: contextsNamed('Birch') }),
  )
  const field = openField()
  field.name.value = 'Birch'
  await field.rename()
  // The contexts are read again without rename() waiting for them, so the field learns of the
  // saved name a little later.
  await expect.poll(() => field.isChanged.value).toBe(false)
})

it('leaves what two windows have typed to each when the saved name changes', async () => {
  const [first, second] = [openField(), openField()]
  first.name.value = 'Aspen'
  second.name.value = 'Birch'
  // Both fields differ from the saved name at this point, which is what makes them keep their
  // text. An untouched field would turn to Cedar.
  useAccountContextStore().contexts = contextsNamed('Cedar')
  await nextTick()
  expect([first.name.value, second.name.value]).toEqual(['Aspen', 'Birch'])
})
