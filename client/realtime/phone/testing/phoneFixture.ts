/**
 * An iPhone with the real stores of sound and task on it. The test is the user, the broadcast extension
 * and the service; time stands still until it moves it.
 */
import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { useAudioStreamStore } from '@/audio'
import { installPhone } from '@/audio/phone/testing'
import { ensureClientInstanceId } from '@/core/credentials'
import { request, type RequestOptions } from '@/core/http'
import { NATIVE_FEATURE } from '@/core/platform'
import { useTransRecordStore } from '../../task/store'
import { connectPhoneAudio } from '../connect'

/**
 * Collects the toast texts of the current fixture. Each new fixture empties this same array.
 */
const said: string[] = []

// Vitest moves this call above the imports, so the factory may run before `said` exists. That
// works because `said` is touched only when a toast is shown.
vi.mock('@/kit/toast', () => {
  const say = (content: { message: string | { children: unknown } } | string): object => {
    const message = typeof content === 'string' ? content : content.message
    said.push(typeof message === 'string' ? message : String(message.children))
    return { close() {} }
  }
  return { toast: { info: say, success: say, warning: say, error: say } }
})

/**
 * The id and region agree with the stored credentials further down; keep them in step when
 * changing either.
 */
const claims = btoa(JSON.stringify({ id: 7, region: 'global', loginType: 'email', sid: 's1' }))
const TOKEN = `head.${claims}.signature`

type Message = { action: string; data?: Record<string, unknown> }

/** The service as the microphone's task meets it, on a socket of the page. */
class PageSocket extends EventTarget {
  static readonly OPEN = 1
  static opened: PageSocket[] = []
  readyState = 0
  bufferedAmount = 0
  binaryType = 'blob'

  constructor(readonly url: string) {
    super()
    PageSocket.opened.push(this)
    // Opens from a timer, so listeners added right after construction still get the event, and the
    // socket stays closed until the test moves the clock.
    setTimeout(() => {
      this.readyState = PageSocket.OPEN
      this.dispatchEvent(new Event('open'))
    })
  }

  send(text: unknown): void {
    // Binary frames get no answer; only text commands do.
    if (typeof text !== 'string') return
    const { action, data } = JSON.parse(text) as Message
    const answer = answerOf(action, data)
    if (answer) setTimeout(() => this.say(answer))
    // Set after the timer for the answer with the same delay, so the page hears the answer before
    // the close.
    if (action === 'pause' || action === 'stop') setTimeout(() => this.close())
  }

  /**
   * A second close sends no second event, for example when the page closes a socket that has
   * already closed after a pause.
   */
  close(code = 1000): void {
    if (this.readyState === 3) return
    this.readyState = 3
    this.dispatchEvent(Object.assign(new Event('close'), { code, reason: '', wasClean: true }))
  }

  private say(message: Message): void {
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(message) }))
  }
}

/**
 * Not reset between fixtures, so the first start gets 1001 and later ones keep counting up.
 */
let taskId = 1000

/**
 * Answers for both the page's socket and the extension, so a task keeps its id when it moves
 * between them. A resume with another id throws, and an unknown action gets no answer.
 */
function answerOf(action: string, data: Record<string, unknown> = {}): Message | null {
  if (action === 'start') taskId += 1
  if (action === 'resume' && data.taskId !== taskId) throw new Error('another task was resumed')
  const statuses: Record<string, string> = {
    start: 'running',
    resume: 'running',
    pause: 'paused',
    stop: 'idle',
  }
  const status = statuses[action]
  return status ? { action: `${action}_response`, data: { taskId, status, remainingTime: 600 } } : null
}

/**
 * Installed once for the module and shared by its fixtures, which is why `dispose` empties the
 * recorded calls and the capture.
 */
export const phone = installPhone('ios', [
  NATIVE_FEATURE.MOBILE_NATIVE_AUDIO,
  NATIVE_FEATURE.IOS_APP_AUDIO_CAPTURE,
  NATIVE_FEATURE.IOS_APP_AUDIO_SESSION_EVENTS,
])

export async function createPhoneFixture() {
  const calls: string[] = []
  const silent = (): void => {}
  vi.stubGlobal('console', {
    ...console,
    debug: silent,
    log: silent,
    info: silent,
    warn: silent,
    error: silent,
  })
  said.length = 0
  PageSocket.opened = []
  vi.stubGlobal('WebSocket', PageSocket)
  // Records each request as method and URL, such as `put /trans_task/stop_task/1001`. Only the
  // resolve request gets real content, and its launch token turns up again in the session's
  // payload.
  request.request = async ({ method = 'get', url = '' }: RequestOptions) => {
    calls.push(`${method} ${url}`)
    if (url !== '/realtime/resolve') return {} as never
    return { resolvedPublicModelCode: '1.0', wsEndpoint: '/api/ws/speech', launchToken: 'L1' } as never
  }
  // Grants each lock at once and runs the work without any exclusion.
  const locks = { request: (_name: string, _how: unknown, work: () => unknown) => Promise.resolve(work()) }
  Object.defineProperty(navigator, 'locks', { value: locks, configurable: true })
  const credentials = { version: 1, token: TOKEN, userId: '7', region: 'global' }
  localStorage.setItem('rovuze_auth_credentials_v1', JSON.stringify(credentials))
  await ensureClientInstanceId()

  const extension = phone.iosAppAudio
  extension.status = { ...extension.status, supportsDeferredCaptureHandoff: true }
  // Set anew for each fixture, since tests replace it. The answer comes from a timer, so it never
  // arrives inside the command itself.
  extension.service = (action, data) => {
    const answer = answerOf(action, data as Record<string, unknown>)
    if (answer) setTimeout(() => extension.say(answer))
  }

  const pinia = createPinia()
  // The stores attach to the active Pinia, so this has to come before the audio is connected and
  // the stores are fetched.
  setActivePinia(pinia)
  connectPhoneAudio()
  const audio = useAudioStreamStore()
  const task = useTransRecordStore()

  // Also lets promises settle between timers, so a chain of answers can unfold within one call.
  const run = async (ms = 300): Promise<void> => void (await vi.advanceTimersByTimeAsync(ms))

  return {
    audio,
    task,
    extension,
    calls,
    said,
    run,
    sockets: () => PageSocket.opened,
    /** Settles without an unhandled rejection: what the user would be told, or nothing. */
    outcomeOf: (work: Promise<unknown>): Promise<string | undefined> =>
      work.then(
        () => undefined,
        (error: unknown) => (error instanceof Error ? error.message : String(error)),
      ),
    async startOnMicrophone(): Promise<void> {
      await audio.toggleMicrophone(true)
      const starting = task.startTransTask()
      await run()
      await starting
    },
    /** The user confirms the picker at once. */
    async startOnInternalAudio(): Promise<void> {
      await audio.toggleSystem(true)
      const starting = task.startTransTask()
      // Lets the start get as far as waiting for the picker before the broadcast begins.
      await run()
      extension.startBroadcast()
      await run()
      await starting
    },
    async dispose(): Promise<void> {
      extension.endBroadcast()
      // Longer than the 15-second limits, so pending waits can run out before the stores are
      // disposed of.
      await run(20_000)
      disposePinia(pinia)
      extension.calls.length = 0
      phone.mobileAudio.capture = null
      vi.unstubAllGlobals()
    },
  }
}

export type PhoneFixture = Awaited<ReturnType<typeof createPhoneFixture>>
