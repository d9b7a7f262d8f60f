import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick, reactive, watch } from 'vue'
import { type AccountContext, useAccountContextStore, useAuthStore } from '@/core/account'
import type { AuthCredentials } from '@/core/credentials'
import { useDiscardTextStore } from '@/core/keptText'
import { mayLeavePage } from '@/core/leaving'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { tokenOf } from '@/core/http/testing/fakeService'
import KeptTextQuestion from '../dialogs/KeptTextQuestion.vue'
import { draw, type Screen, settle } from '../testing/screen'
import { useKeptTextStore } from './keptText'

const SPOKEN = [{ source: { text: 'Good morning' }, target: { text: 'Guten Morgen' } }]
/**
 * Reactive, because the kept-text store watches the status and the sentences.
 */
const task = reactive({ taskStatus: 'idle', sentenceList: [] as unknown[] })
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => task) as never,
}))

const NOBODY = { version: 1, token: null, userId: null, region: 'global' } as const
const signInAs = (id: number): void =>
  useAuthStore().syncCredentials({ ...NOBODY, token: tokenOf({ id }), userId: String(id) })
/** The store of the task forgets its text with the session. */
function signOut(credentials: AuthCredentials = NOBODY): void {
  if (task.taskStatus === 'idle') task.sentenceList = []
  useAuthStore().syncCredentials(credentials)
}
/**
 * The credentials still name user 7 as the one whose session expired, which sets this apart from a
 * sign-out: the text waits for its owner.
 */
const expire = (): void => signOut({ ...NOBODY, expiredUserId: '7' })
function belongTo(...accountIds: number[]): void {
  useAccountContextStore().contexts = [
    { contextType: 'personal' },
    ...accountIds.map((id): AccountContext => ({ contextType: 'enterprise', enterpriseAccountId: id })),
  ]
}
const leave = (): void => belongTo(2)
/** The store of the task forgets the text as soon as the task has ended, and before the next one. */
function interpret(): void {
  // The store watches synchronously, so each assignment takes effect before the next. The
  // sentences must be there when the status returns to idle, and are emptied only afterwards,
  // which shows that the store took them in time.
  task.taskStatus = 'running'
  task.sentenceList = []
  task.sentenceList = SPOKEN
  task.taskStatus = 'idle'
  task.sentenceList = []
}

let screen: Screen
beforeEach(async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  Object.assign(task, { taskStatus: 'idle', sentenceList: [] })
  screen = await draw(KeptTextQuestion)
  onTestFinished(screen.close)
  // This is how mayLeavePage learns that the screen holds an only copy.
  onTestFinished(connectPort(meetingPort, { hasOnlyCopy: () => useKeptTextStore().isOnlyCopy }))
  signInAs(7)
  belongTo(1, 2)
  // Each test says what the answer is, and when.
  vi.spyOn(useAccountContextStore(), 'fetchAccountContexts').mockReturnValue(new Promise(() => {}))
})

// Each row gives the steps after a task in organisation 1 and whether its text is then the only
// copy. The order matters: an expired session keeps the text for user 7, while a sign-out or user
// 8 ends it, even after the organisation was left.
it.each<[string, (() => void)[], boolean]>([
  ['of a task in an organisation that was left', [leave], true],
  ['of an organisation that another window still knew', [leave, () => belongTo(1, 2), leave], true],
  ['of a task in an organisation that is still open', [() => belongTo(1)], false],
  ['of an organisation that was left much later', [() => vi.advanceTimersByTime(60_000), leave], false],
  ['whose session has expired', [leave, expire], true],
  ['whose owner is back', [leave, expire, () => signInAs(7)], true],
  ['whose session expired before the organisation was left', [expire, () => signInAs(7), leave], true],
  ['that another account would find', [leave, expire, () => signInAs(8)], false],
  ['that another account would find at once', [leave, () => signInAs(8)], false],
  ['whose owner has signed out', [leave, () => signOut()], false],
  ['whose owner has signed out after all', [leave, expire, () => signOut()], false],
])('settles what becomes of the text %s', async (_, steps, isKept) => {
  useAccountContextStore().switchToEnterprise(1)
  const kept = useKeptTextStore()
  interpret()
  await nextTick()
  // Organisation 1 is still in the list, so the text has a record and nothing is kept yet.
  expect(kept.kept).toBeNull()
  for (const step of steps) {
    step()
    // Lets watchers that wait for the next tick see each step on its own, not just the last state.
    await nextTick()
  }
  expect([kept.isOnlyCopy, kept.kept?.text(), task.sentenceList]).toEqual(
    isKept ? [true, 'Good morning\nGuten Morgen', SPOKEN] : [false, undefined, []],
  )

  // A button that loads the page anew asks before it takes the only copy.
  for (const answer of ['Cancel', 'Discard']) {
    const mayLeave = mayLeavePage()
    await settle()
    // A click in the moment in which a button appears is not heard.
    vi.advanceTimersByTime(1)
    if (isKept) await screen.press(answer)
    expect(await mayLeave).toBe(!isKept || answer === 'Discard')
  }

  // The next task has a record of its own.
  signInAs(7)
  useAccountContextStore().switchToPersonal()
  interpret()
  await nextTick()
  // The earlier text gave way to the new task, and a task in the personal workspace leaves nothing
  // to keep.
  expect(kept.kept).toBeNull()
})

it('guards no text any more whose organisation is open again, and leaves it in sight', async () => {
  useAccountContextStore().switchToEnterprise(1)
  const kept = useKeptTextStore()
  interpret()
  for (const step of [leave, () => belongTo(1)]) {
    await nextTick()
    step()
  }
  await nextTick()
  // Only the guard is dropped. With nothing kept, the store no longer touches the task's
  // sentences, so they stay on the screen.
  expect([kept.kept, task.sentenceList]).toEqual([null, SPOKEN])
})

// Here the session ends while the task runs. The last column says why the text is kept, and
// undefined means that it is gone.
it.each<[string, (() => void)[], 'sign-in' | 'no-record' | undefined]>([
  ['waits for its owner', [expire], 'sign-in'],
  ['waits beside the way to its record', [expire, () => signInAs(7), () => belongTo(1)], 'sign-in'],
  [
    'is all that there is once the organisation is out of reach',
    [expire, () => signInAs(7), leave],
    'no-record',
  ],
  ['is gone for another account', [expire, () => signInAs(8), leave], undefined],
  ['is gone with a sign-out', [() => signOut(), () => signInAs(8), leave], undefined],
])('what was said when the session ended %s', async (_, steps, keptFor) => {
  useAccountContextStore().switchToEnterprise(1)
  const kept = useKeptTextStore()
  task.taskStatus = 'running'
  task.sentenceList = SPOKEN
  // The first step stands apart, since only that one may end the running task.
  const [endSession, ...later] = steps
  // As the task does when its user is gone.
  const stop = watch(
    () => useAuthStore().token,
    () => Object.assign(task, { taskStatus: 'idle', sentenceList: [] }),
    { flush: 'sync' },
  )
  endSession!()
  // Otherwise the next sign-in would change the token and empty the sentences again.
  stop()
  for (const step of later) {
    await nextTick()
    // A minute passes before each later step, so the text must outlast a slow return to the
    // account.
    vi.advanceTimersByTime(60_000)
    step()
  }
  await nextTick()
  expect([kept.kept?.keptFor, task.sentenceList]).toEqual([keptFor, keptFor ? SPOKEN : []])
  const mayForget = kept.mayForget()
  // Only a text without a record needs a question before it is forgotten. In the other cases the
  // answer below meets no question, and mayForget still resolves to true.
  expect(useDiscardTextStore().isAsking).toBe(keptFor === 'no-record')
  useDiscardTextStore().answer(true)
  expect(await mayForget).toBe(true)
})

it('asks nothing more of a dead line that has just failed a start in an organisation', async () => {
  const account = useAccountContextStore()
  account.switchToEnterprise(1)
  useKeptTextStore()
  task.taskStatus = 'starting'
  // No sentence was said, so the store stops before it would load the workspaces.
  task.taskStatus = 'idle'
  await settle()
  expect(account.fetchAccountContexts).not.toHaveBeenCalled()
})
