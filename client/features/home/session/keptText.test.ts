import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { type AccountContext, useAccountContextStore, useAuthStore } from '@/core/account'
import { mayLeavePage } from '@/core/leaving'
import { tokenOf } from '@/core/http/testing/fakeService'
import KeptTextQuestion from '../dialogs/KeptTextQuestion.vue'
import { draw, type Screen, settle } from '../testing/screen'
import { useKeptTextStore } from './keptText'

const SPOKEN = [{ source: { text: 'Good morning' }, target: { text: 'Guten Morgen' } }]
const task = reactive({ taskStatus: 'idle', sentenceList: [] as unknown[] })
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => task) as never,
}))

const signInAs = (id: number): void =>
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id }), userId: String(id), region: 'global' })
function belongTo(...accountIds: number[]): void {
  useAccountContextStore().contexts = [
    { contextType: 'personal' },
    ...accountIds.map((id): AccountContext => ({ contextType: 'enterprise', enterpriseAccountId: id })),
  ]
}
/** The store of the task forgets the text as soon as the task has ended. */
function interpret(): void {
  task.taskStatus = 'running'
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
  signInAs(7)
  belongTo(1, 2)
})

it.each<[string, () => void, string]>([
  ['of a task in an organisation that was left', () => belongTo(2), 'Good morning\nGuten Morgen'],
  ['of a task in an organisation that is still open', () => belongTo(1), ''],
  [
    'of a task in an organisation that was left much later',
    () => (vi.advanceTimersByTime(60_000), belongTo(2)),
    '',
  ],
  ['that another account would find', () => (belongTo(2), signInAs(8)), ''],
])('settles what becomes of the text %s', async (_, change, text) => {
  useAccountContextStore().switchToEnterprise(1)
  const kept = useKeptTextStore()
  interpret()
  await nextTick()
  expect(kept.isShown).toBe(false)
  change()
  await nextTick()
  expect([kept.text(), kept.isShown]).toEqual([text, text !== ''])

  // A button that loads the page anew asks before it takes the only copy.
  for (const answer of ['Cancel', 'Discard']) {
    const mayLeave = mayLeavePage()
    await settle()
    // A click in the moment in which a button appears is not heard.
    vi.advanceTimersByTime(1)
    if (text) await screen.press(answer)
    expect(await mayLeave).toBe(text === '' || answer === 'Discard')
  }

  // The next task has a record of its own.
  useAccountContextStore().switchToPersonal()
  interpret()
  await nextTick()
  expect(kept.isShown).toBe(false)
})
