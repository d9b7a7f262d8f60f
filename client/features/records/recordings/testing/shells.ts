/** Puts a test into a shell that keeps recordings, with a user signed in. */
import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { type Component, createApp, reactive } from 'vue'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import type { RecordingScope, RecordingStorageBridge as DesktopStorage } from '@shared/desktop/recordings'
import type { DesktopApi } from '@shared/desktopApi'
import { useAuthStore } from '@/core/account'
import { NATIVE_FEATURE, versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import { toast } from '@/kit/toast'
import type { RecordingTaskState, TaskStatus } from '@/realtime/task'
import { createPhone, FakeRecordingStorage } from '../../../../../local/phone'
import { mobileRecordingStorageBridge } from '../bridge/phone/adapter'

export { nativeError, recordingRow } from '../../../../../local/phone'

/**
 * The user that enterShell signs in, and the scope that taskState uses.
 */
export const ADA: RecordingScope = { userId: 7, region: 'global' }

/**
 * Moves the fake clock by nothing, which still runs timers that are due and lets pending promises
 * go on. It needs the fake timers that enterShell turns on.
 */
export const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(0)

/**
 * Passing null as taskId gives a task without an id; the default of 1 applies only when it is left
 * out.
 */
export const taskState = (
  status: TaskStatus,
  taskId: number | null = 1,
  resuming = false,
): RecordingTaskState => ({
  scope: ADA,
  taskId,
  status,
  metadata: { resuming, captureSource: 'microphone', workspaceId: null, title: '' },
})

/**
 * The credentials hold the id as text and the user holds it as a number, so both are set from the
 * same value to stay in agreement.
 */
export function signInAs(userId: number): void {
  const auth = useAuthStore()
  auth.syncCredentials({ version: 1, token: `token-${userId}`, userId: String(userId), region: ADA.region })
  auth.user = { id: userId } as typeof auth.user
}

/** Draws a component with the current stores, until the test ends. */
export function show(component: Component): Router {
  const root = document.body.appendChild(document.createElement('div'))
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const app = createApp(component).use(router)
  app.mount(root)
  // Unmounting runs the component's own cleanup, so its listeners do not reach into the next test.
  onTestFinished(() => {
    app.unmount()
    root.remove()
  })
  return router
}

/**
 * The common part of both shells. The fake timers come first so that whatever is created
 * afterwards uses them, and pinia must be active before signInAs asks for the auth store. The
 * leave callback undoes what the caller installed.
 */
function enterShell(platform: string, leave: () => void) {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  localStorage.clear()
  const pinia = createPinia()
  setActivePinia(pinia)
  signInAs(ADA.userId)
  const recordingKeys = Object.values(NATIVE_FEATURE).filter((key) => key.includes('recording'))
  // Reactive, so a test can switch a capability off later and code that watches it will notice.
  const capabilities = reactive(Object.fromEntries(recordingKeys.map((key) => [key, true])))
  const running = { ...versionPort.running(), platform, nativeCapabilities: capabilities }
  const undo = connectPort(versionPort, { running: () => running })
  const toasts: string[] = []
  // No toast is drawn; its text is collected in toasts, in order, for the test to compare. The
  // count is the new length of that list.
  for (const type of ['success', 'info', 'warning', 'error'] as const) {
    vi.spyOn(toast, type).mockImplementation((text) => ({
      close: () => {},
      count: toasts.push(String(text)),
    }))
  }
  // Pinia is disposed first, while the port, the shell and the fake timers are still there for the
  // stores' own cleanup.
  onTestFinished(() => {
    disposePinia(pinia)
    undo()
    leave()
    vi.useRealTimers()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
  return { capabilities, toasts }
}

/**
 * Pass operations as false for a phone without that capability. It is set after enterShell, which
 * turns the recording capabilities on.
 */
export function enterPhone({ operations = true } = {}) {
  const phone = createPhone('android')
  phone.install()
  const shell = enterShell('android', phone.remove)
  shell.capabilities[NATIVE_FEATURE.MOBILE_RECORDING_OPERATIONS] = operations
  return { ...shell, plugin: phone.recordingStorage }
}

/** The library behind it is the fake phone's; what only a desktop has is added here. */
export function enterDesktop() {
  const library = new FakeRecordingStorage()
  const appended: Uint8Array[] = []
  // The native capture and playback are taken out, so the player finds no nativePlayback and uses
  // the element player.
  const {
    nativeCapture: _capture,
    nativePlayback: _playback,
    supportsFolders: _folders,
    ...shared
  } = mobileRecordingStorageBridge(library, { operations: false, reviewedDelete: true })
  // The calls a test may want to inspect are spies, and every chunk given to append is kept in
  // appended.
  const storage = {
    ...shared,
    authorizeSession: async () => 'session',
    revokeSession: vi.fn(async () => {}),
    revokePlayback: vi.fn(async () => {}),
    playUrl: vi.fn(async (_scope: RecordingScope, id: string) => `grant:${id}`),
    append: vi.fn<DesktopStorage['append']>(async (_handle, pcm) => void appended.push(pcm as Uint8Array)),
  }
  // The bridge is in place before the shell is entered, and leaving the shell deletes it again.
  window.desktopAPI = { recordingStorage: storage } as unknown as DesktopApi
  return { ...enterShell('windows', () => delete window.desktopAPI), library, storage, appended }
}
