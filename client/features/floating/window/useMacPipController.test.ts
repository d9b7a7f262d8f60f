/*
 * Drives the controller against a fake shell and a fake task, and checks what reaches the shell.
 * Each test gets a fresh store and effect scope; `start` installs the shell, creates the
 * controller in that scope and waits for its first question to be answered. Tests then change the
 * task or the viewer source, let the watchers settle, and read the recorded calls.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { type EffectScope, effectScope, reactive } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useTransRecordStore } from '@/realtime/task'
import type { MacPipState, PipControlAction, PipEntry } from '@shared/desktop/floatingWindow'
import { sleep } from '@shared/util/time'
import { useMacPipController } from './useMacPipController'
import { usePlayPauseRequests } from './usePlayPauseRequests'
import { registerViewerPipSource } from './viewerSource'

vi.mock('@/realtime/task', () => import('../testing/fakeTask'))

/**
 * A zero sleep ends in a later timer task, after queued promise callbacks and Vue's watchers have
 * run.
 */
const settled = (): Promise<void> => sleep(0)
let scope: EffectScope

beforeEach(() => {
  setActivePinia(createPinia())
  scope = effectScope()
})
afterEach(() => {
  // Stopping the scope ends the controller's watchers, so that it doesn't react to the next test's
  // task.
  scope.stop()
  delete window.desktopAPI
})

async function start({ isOpenAlready = false } = {}) {
  const shell = {
    getMacPipWindowOpen: async () => isOpenAlready,
    openMacPipWindow: vi.fn(async () => true),
    closeMacPipWindow: vi.fn(async () => true),
    // As the bridge does, it refuses what is not plain.
    syncMacPipState: vi.fn(async (state: MacPipState) => Boolean(structuredClone(state))),
    // The controller is declared further down, which works because this body runs only when
    // called, after the assignment.
    getMacPipState: async () => controller.macPipState.value,
    onMacPipControlAction: vi.fn((_listener: (action: PipControlAction) => void) => () => undefined),
  }
  window.desktopAPI = shell
  // The shell must be in place by now, as the controller asks it for the open window immediately.
  const controller = scope.run(() =>
    useMacPipController({ isSupported: true, speakerLabelsSupported: true }),
  )!
  await settled()
  return {
    shell,
    controller,
    task: useTransRecordStore(),
    lastSent: () => shell.syncMacPipState.mock.lastCall?.[0],
  }
}

it('opens only for a task, follows it while open, and closes for good when it ends', async () => {
  const { shell, controller, task, lastSent } = await start()
  expect(await controller.openMacPip()).toBe(false)
  task.taskStatus = 'running'
  await settled()
  // A running task alone neither opens the window nor sends anything while it is closed.
  expect([shell.openMacPipWindow, shell.syncMacPipState].map(({ mock }) => mock.calls)).toEqual([[], []])

  await controller.toggleMacPip()
  useUserConfigStore().updatePipConfig({ fontSize: 24 })
  await settled()
  expect(lastSent()).toMatchObject({ mode: 'host', taskStatus: 'running', fontSize: 24 })

  // The return to 'running' shows that a window closed by the end of a task doesn't come back with
  // the next one.
  for (const status of ['idle', 'running'] as const) {
    task.taskStatus = status
    await settled()
    expect(controller.pipOpen.value).toBe(false)
  }
  expect(shell.closeMacPipWindow).toHaveBeenCalledOnce()
})

it.each([
  ['paused', true],
  ['idle', false],
] as const)('catches up with a task that became %s while the window was opening', async (status, isOpen) => {
  const { shell, controller, task, lastSent } = await start()
  task.taskStatus = 'running'
  // The status changes while the shell's answer is outstanding, so the state handed over with the
  // request is already old.
  shell.openMacPipWindow.mockImplementation(async () => {
    task.taskStatus = status
    return settled().then(() => true)
  })
  await controller.openMacPip()
  await settled()
  // A paused task has its new status sent after the opening. An ended one has the window closed
  // instead, so no state was ever synced.
  expect([controller.pipOpen.value, lastSent()?.taskStatus]).toEqual([isOpen, isOpen ? status : undefined])
})

it('closes a window that has outlived a reload, and doesn’t ask for ever when that fails', async () => {
  // No task is running, so the window reported as open is closed during `start`.
  const { shell, controller, task } = await start({ isOpenAlready: true })
  expect(controller.pipOpen.value).toBe(false)

  task.taskStatus = 'running'
  await controller.openMacPip()
  shell.closeMacPipWindow.mockClear().mockRejectedValue(new Error('refused'))
  task.taskStatus = 'idle'
  await settled()
  // The refused close leaves the flag true, since the shell never confirmed it. Neither the flag
  // nor the state has changed, so the watcher does not fire again and one call is all.
  expect([controller.pipOpen.value, controller.pipPending.value]).toEqual([true, false])
  expect(shell.closeMacPipWindow).toHaveBeenCalledOnce()
})

it('shows a watched presentation in place of the task, and then leaves the task alone', async () => {
  const { shell, controller, task, lastSent } = await start()
  scope.run(usePlayPauseRequests)
  const pause = vi.spyOn(task, 'pauseTransTask').mockResolvedValue(undefined as never)
  const press = () =>
    settled()
      .then(() => shell.onMacPipControlAction.mock.lastCall![0]('toggle-play-pause'))
      .then(settled)
  // A lost line is being replaced.
  Object.assign(task, { taskStatus: 'resuming', canPause: true })
  await controller.openMacPip()
  expect(lastSent()?.taskStatus).toBe('running')

  const unregisterOlder = registerViewerPipSource({ active: true, entries: [] })
  const viewer = reactive({ active: true, entries: [{ sourceText: 'Good' } as PipEntry] })
  const unregister = registerViewerPipSource(viewer)
  onTestFinished(unregister)
  // Undoing the older registration late must not remove the newer source.
  unregisterOlder()
  await press()
  // Changing a field inside an entry is enough to send again, because copying the entries reads
  // every field.
  viewer.entries[0]!.sourceText = 'Good morning'
  await settled()
  expect(lastSent()).toMatchObject({ mode: 'viewer', entries: [{ sourceText: 'Good morning' }] })
  expect(pause).not.toHaveBeenCalled()

  unregister()
  // The same press that was ignored for the viewer now reaches the task.
  await press()
  expect(lastSent()).toMatchObject({ mode: 'host', entries: [] })
  expect(pause).toHaveBeenCalledOnce()
})
