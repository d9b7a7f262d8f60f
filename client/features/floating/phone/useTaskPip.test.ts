/*
 * Runs `useTaskPip` in an effect scope on a simulated iOS phone and checks which states reach the
 * picture, when speech is woken and what a refusal turns into. `openHome` installs the phone with
 * the given capabilities, starts the scope and lets the subscriptions settle; the tests then
 * change the task or emit the phone's events. The task's store is a fake, so its status can be set
 * directly.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import type { SentenceRecord } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { sleep } from '@shared/util/time'
import { createPhone } from '../../../../local/phone'
import { enterNativePip } from './nativePip'
import { useTaskPip } from './useTaskPip'

vi.mock('@/realtime/task', () => import('../testing/fakeTask'))
vi.mock('@/core/versions', () => ({ useVersionStore: () => ({ initVersionInfo: async () => undefined }) }))

async function openHome(...capabilities: string[]) {
  const phone = createPhone('ios', capabilities)
  phone.install()
  const running = {
    ...versionPort.running(),
    platform: 'ios',
    nativeCapabilities: phone.rovaraDir.capabilities,
  }
  onTestFinished(connectPort(versionPort, { running: () => running }))
  onTestFinished(phone.remove)
  setActivePinia(createPinia())
  const task = useTransRecordStore()
  const recover = vi.spyOn(task, 'recoverAllTtsPlayback').mockReturnValue()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  scope.run(useTaskPip)
  // The lifecycle listener is added only after an awaited step; without this pause an event could
  // find nobody listening.
  await sleep(0)
  return { phone, task, recover, scope, sent: () => phone.rovaraDir.callsOf('syncPictureInPictureState') }
}

it('shows words only while they are live, and leaves nothing behind with its screen', async () => {
  const { phone, task, scope, sent } = await openHome('ios_pip', 'ios_pip_lifecycle_events')
  const source = { text: 'Hello', lang: 'en', sentenceEnd: true }
  task.sentenceList = [{ key: 'a', transType: 'en-zh', startTime: 0, endTime: 1, source } as SentenceRecord]
  for (const status of ['running', 'paused', 'running'] as const) {
    task.taskStatus = status
    await nextTick()
  }
  scope.stop()
  await sleep(0)
  const idle = { translationActive: false, entries: [] }
  const live = { translationActive: true, entries: [{ sourceText: 'Hello' }] }
  // Idle comes first because the watch fires at once, and last because the end of the scope sends
  // a state without entries.
  expect(sent()).toMatchObject([idle, live, idle, live, idle])
  const [, shown] = sent() as { entries: object[] }[]
  // Only texts may be left: a list of interim ranges would not be a string.
  expect(Object.values(shown!.entries[0]!).every((value) => typeof value === 'string')).toBe(true)
  expect(phone.rovaraDir.listenerCount() + phone.app.listenerCount()).toBe(0)
})

// With the picture supported, one state is sent at the start and two as the app goes and returns,
// 3 in all; otherwise none. The return wakes speech once in every case. The second `did_stop` adds
// a wake where lifecycle events are supported; the first does not, as the app is inactive then.
it.each([
  [['ios_pip', 'ios_pip_lifecycle_events'], 2, 3],
  [['ios_pip'], 1, 3],
  [[], 1, 0],
])('with %j wakes speech %i times when the user is back', async (capabilities, wakes, states) => {
  const { phone, recover, sent } = await openHome(...capabilities)
  phone.app.setActive(false)
  phone.rovaraDir.emit('pictureInPictureStateChanged', { phase: 'did_stop', appActive: false })
  phone.app.setActive(true)
  phone.rovaraDir.emit('pictureInPictureStateChanged', { phase: 'did_stop', appActive: true })
  expect([recover.mock.calls.length, sent().length]).toEqual([wakes, states])
})

it('takes a failure of the phone for a no', async () => {
  const { phone } = await openHome('ios_pip')
  phone.rovaraDir.refuse('enterPictureInPicture', new Error('busy'))
  expect([await enterNativePip(), await enterNativePip()]).toEqual([false, true])
})
