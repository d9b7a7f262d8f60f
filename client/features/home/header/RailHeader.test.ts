/*
 * Plays the native iOS shell and checks which actions the header hands to the rail. The fake shell
 * reports an active layout, the header registers its buttons as duo actions, and the tests read
 * that list or dispatch from it as a press would. The task store is the real one with its status
 * set by hand, so it is put back after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dispatchDuoAction, duoControlActions } from '@/kit/duo/controls'
import { request } from '@/core/http'
import { acceptAiDataConsent, versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import { useUiStore } from '@/core/ui'
import { useTransRecordStore } from '@/realtime/task'
import { draw, type Screen } from '../testing/screen'
import AppHeader from './AppHeader.vue'
import { getTaskActions } from './railActions'

let screen: Screen
let disconnect: () => void
let reportLayout: (layout: { active: boolean }) => void

/** Actions that are out of use stand in brackets. */
const rail = (): string =>
  duoControlActions.value.map(({ id, enabled }) => (enabled === false ? `[${id}]` : id)).join(' ')

beforeEach(async () => {
  vi.spyOn(request, 'request').mockRejectedValue(new Error('offline'))
  const shell = {
    // Keeps the header's listener, so that a test can report a layout change as the shell would.
    async addListener(_event: string, listener: typeof reportLayout) {
      reportLayout = listener
      return { remove: () => {} }
    },
    syncDuoControls: async () => ({ active: true }),
  }
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => 'ios', Plugins: { RovaraDir: shell } }
  // Read before connecting, so that the faked running() spreads the former values instead of
  // asking itself.
  const plain = versionPort.running()
  disconnect = connectPort(versionPort, {
    running: () => ({ ...plain, platform: 'ios', nativeCapabilities: { ios_duo_web_controls: true } }),
  })
  screen = await draw(AppHeader)
  // The header learns of the active rail asynchronously, so the tests must not begin before it has
  // switched.
  await expect.poll(() => screen.find('.rail-header')).not.toBeNull()
})
afterEach(() => {
  Object.assign(useTransRecordStore(), { taskStatus: 'idle', currentTaskId: null })
  screen.close()
  disconnect()
  delete window.Capacitor
})

it('hands its buttons to the rail, and takes them back when the rail goes', async () => {
  expect([rail(), screen.find('.app-header')]).toEqual(['start profile', null])
  // Without an active rail the same actions have to be reachable as buttons on the page.
  reportLayout({ active: false })
  await expect.poll(screen.buttons).toContain('Start Translation')
  expect(screen.find('.rail-header')).toBeNull()
})

it.each([
  ['starting', '[start] profile'],
  ['running', 'pause stop profile'],
  ['pausing', '[pause] stop profile'],
  ['paused', 'resume stop profile'],
  ['stopping', '[pause] [stop] profile'],
])('offers a task that is %s: %s', async (taskStatus, offered) => {
  // Stop stays usable in every state after the start except stopping, while the turn action also
  // needs canPause or staysPaused.
  Object.assign(useTransRecordStore(), { currentTaskId: 1, taskStatus })
  await expect.poll(rail).toBe(offered)
})

it('offers Pause also in the middle of a try to replace a lost line', () => {
  // Not staysPaused selects Pause, and canPause enables it, so loading is false although the
  // status is resuming.
  const trying = { taskStatus: 'resuming', staysPaused: false, canPause: true } as const
  expect(getTaskActions(trying, false)[0]).toMatchObject({ id: 'pause', enabled: true, loading: false })
})

it('shows at once that a start is on its way', async () => {
  // Without stored consent, startRecording on iOS opens the consent dialog and starts nothing.
  acceptAiDataConsent()
  const task = useTransRecordStore()
  vi.spyOn(task, 'startTransTask').mockImplementation(() => {
    task.taskStatus = 'starting'
    // Never settles, so that the state between press and answer can be seen.
    return new Promise(() => {})
  })
  dispatchDuoAction('start')
  await expect.poll(rail).toBe('[start] profile')
})

it('takes no press while a dialog is open, but does while a tip shows', async () => {
  const ui = useUiStore()
  Object.assign(useTransRecordStore(), { currentTaskId: 1, taskStatus: 'running' })
  // The name ends in Pop, which the pattern for blocking flags does not match.
  ui.showStartGuidePop = true
  await expect.poll(rail).toBe('pause stop profile')
  dispatchDuoAction('stop')
  expect(ui.showStopTransConfirmModal).toBe(true)
  // Follows without a tick: the dialog opened by Stop must block this press even before the rail
  // has been redrawn.
  dispatchDuoAction('profile')
  expect(ui.showLoginModal).toBe(false)
  await expect.poll(rail).toBe('[pause] [stop] [profile]')
})
