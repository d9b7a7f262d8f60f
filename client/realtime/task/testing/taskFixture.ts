/**
 * Import nothing of the client before this file: it puts fakes in the place of two modules.
 *
 * The real task store with fakes around it: service, microphone, worker and HTTP answers are
 * played here, everything between them is the client's code. Time stands still until a test moves it.
 */
import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { sleep, withinTime } from '@shared/util/time'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { ensureClientInstanceId } from '@/core/credentials'
import { request, type RequestOptions } from '@/core/http'
import { eventBus } from '@/core/events'
import { connectPort } from '@/core/port'
import {
  localRecordingsPort,
  speechSharePort,
  type LocalRecordingsPort,
  type SpeechSharePort,
} from '../ports'
import { useTransRecordStore } from '../store'
import { FakeMicrophone, FakePort } from './fakeMicrophone'
import { FakeService, ServiceSocket } from './fakeService'
import { shown } from './fakeToasts'
import { createWorkerClass } from './fakeWorkers'

vi.mock('@/audio', async (original) => ({
  ...(await original<typeof import('@/audio')>()),
  useAudioStreamStore: () => current.microphone.store,
}))
vi.mock('@/kit/toast', async () => ({ toast: (await import('./fakeToasts')).toast }))

const HTTP_TIMEOUT_MS = 10_000
const CREDENTIALS_KEY = 'rovuze_auth_credentials_v1'

export interface HttpCall {
  method: string
  url: string
  data: unknown
  signal: RequestOptions['signal']
  /** Those that the caller has set. */
  headers: RequestOptions['headers']
}

function tokenOf(userId: number, session = 's1'): string {
  const claims = btoa(JSON.stringify({ id: userId, region: 'global', loginType: 'email', sid: session }))
  return `head.${claims}.signature`
}

export const credentialsOf = (userId: number, session?: string) => ({
  version: 1 as const,
  token: tokenOf(userId, session),
  userId: String(userId),
  region: 'global',
})

const silent = (): void => {}
const quietConsole = { debug: silent, log: silent, info: silent, warn: silent, error: silent }

/** The sound source that the mocked `@/audio` hands out. */
export const current = { microphone: new FakeMicrophone() }

export interface TaskFixtureOptions {
  /** Answers that must be there before the store is. */
  recordings?: Partial<LocalRecordingsPort>
  /** The browser still has what the client kept there before. */
  isReopened?: boolean
}

export async function createTaskFixture({ recordings, isReopened }: TaskFixtureOptions = {}) {
  const userId = 7
  const returned: (() => void)[] = []
  function lend<T extends object>(port: T, answers: Partial<T>): void {
    returned.unshift(connectPort(port, answers))
  }
  if (recordings) lend(localRecordingsPort, recordings)
  const service = new FakeService()
  const microphone = new FakeMicrophone()
  current.microphone = microphone
  const calls: HttpCall[] = []
  let isSwallowing = false
  shown.length = 0
  const http: Record<string, (call: HttpCall) => unknown> = {
    '/realtime/catalog': () => null,
    '/realtime/resolve': () => ({
      resolvedPublicModelCode: service.model,
      wsEndpoint: service.model === '1.0' ? '/api/ws/speech' : '/api/ws/asr',
      launchToken: 'L1',
      translationMode: 'native',
    }),
    '/client_feature_flags': () => ({}),
    '/trans_task/stop_task': () => null,
    '/user/info': () => ({ id: userId }),
    '/user_time_credit/statistics': () => ({ totalUsedTime: 10 }),
  }

  vi.stubGlobal('console', { ...console, ...quietConsole })
  vi.stubGlobal(
    'WebSocket',
    class extends ServiceSocket {
      constructor(url: string) {
        super(url, service)
      }
    },
  )
  vi.stubGlobal(
    'Worker',
    createWorkerClass((url) => new WebSocket(url)),
  )
  vi.stubGlobal('MessagePort', FakePort)
  request.request = async (options: RequestOptions) => {
    const { method = 'get', url = '', data, signal, headers, accountContextSnapshot: workspace } = options
    const call = { method, url, data, signal, headers, workspace }
    calls.push(call)
    const answer = Object.entries(http).find(([url]) => call.url.startsWith(url))
    if (!answer) throw new Error(`nothing answers ${call.url}`)
    const work = isSwallowing ? new Promise(() => {}) : Promise.resolve(answer[1](call))
    const timedOut = (): Error => Object.assign(new Error('timeout'), { code: 'ECONNABORTED' })
    return (await withinTime(options.timeout ?? HTTP_TIMEOUT_MS, work, timedOut)) as never
  }

  let isOpen = false
  const locks = {
    /** The browser grants them a little later. */
    async request(_name: string, _how: unknown, work: () => unknown): Promise<unknown> {
      if (isOpen) await sleep(0)
      return await work()
    },
    query: () => Promise.resolve({ held: [] }),
  }
  Object.defineProperty(navigator, 'locks', { value: locks, configurable: true })
  if (!isReopened) localStorage.clear()
  localStorage.setItem(CREDENTIALS_KEY, JSON.stringify(credentialsOf(userId)))
  await ensureClientInstanceId()
  isOpen = true
  const pinia = createPinia()
  setActivePinia(pinia)
  const auth = useAuthStore()
  const store = useTransRecordStore()

  return {
    store,
    auth,
    /** The flags that open dialogs. */
    ui: useUiStore(),
    service,
    microphone,
    calls,
    http,
    /** For a while, whatever is asked for and every connection that is begun is never answered. */
    swallow(ms: number): void {
      const { onConnect } = service
      service.onConnect = () => undefined
      isSwallowing = true
      setTimeout(() => {
        service.onConnect = onConnect
        isSwallowing = false
      }, ms)
    },
    /** Lets presentations start. */
    servePresentations(launchToken?: string): void {
      http['/realtime/resolve'] = () => ({
        resolvedPublicModelCode: '1.1',
        wsEndpoint: '/api/ws/asr',
        wsUrl: 'ws://localhost:8080/api/ws/asr',
        ownerApiBaseUrl: 'http://localhost:8080',
        translationMode: 'native',
        launchToken,
      })
    },
    /** Puts answers of feature areas in place until disposal. */
    lendSpeechShare: (answers: Partial<SpeechSharePort>): void => lend(speechSharePort, answers),
    /** Everything that was said to the user so far. */
    said: (): string[] => shown.map((toast) => toast.text),
    /** Calls to one address, as far as they were made. */
    callsTo: (url: string) => calls.filter((call) => call.url.startsWith(url)),
    async run(ms = 1000): Promise<void> {
      await vi.advanceTimersByTimeAsync(ms)
    },
    async start(): Promise<void> {
      const starting = store.startTransTask()
      await vi.advanceTimersByTimeAsync(200)
      await starting
      await vi.advanceTimersByTimeAsync(200)
    },
    switchWorkspace: (id: number): void => void useAccountContextStore().switchToEnterprise(id),
    /** A socket that has nothing to do with the task closes. */
    closeAnotherSocket(): void {
      const event = { code: 1000, reason: '', wasClean: true }
      eventBus.emit('websocket:close', { event, role: 'generic', url: null })
    },
    async resume(): Promise<void> {
      const resuming = store.resumeTransTask()
      await vi.advanceTimersByTimeAsync(200)
      await resuming
      await vi.advanceTimersByTimeAsync(200)
    },
    signInAs(nextUserId: number | null, session?: string): void {
      const next =
        nextUserId === null
          ? { ...credentialsOf(0), token: null, userId: null }
          : credentialsOf(nextUserId, session)
      localStorage.setItem(CREDENTIALS_KEY, JSON.stringify(next))
      auth.syncCredentials(next)
    },
    async dispose(): Promise<void> {
      disposePinia(pinia)
      for (const giveBack of returned) giveBack()
      // The worker outlives the store, so it must hear the last of it.
      await vi.advanceTimersByTimeAsync(100)
    },
  }
}

export type TaskFixture = Awaited<ReturnType<typeof createTaskFixture>>
