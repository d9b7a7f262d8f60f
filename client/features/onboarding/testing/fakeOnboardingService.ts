/** A clean device with stores, and a trial service behind `fetch`, for one test. */
import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import type { OnboardingSession } from '@shared/service/onboarding'
import type { Fields } from '@shared/util/record'
import { ensureClientInstanceId } from '@/core/credentials'

export const refusal = (code?: string): Response => Response.json({ success: false, code }, { status: 400 })

export const sessionOf = (id: string, changes: Partial<OnboardingSession> = {}): OnboardingSession => ({
  id,
  token: `token-${id}`,
  sourceLanguage: 'en',
  targetLanguage: 'zh',
  closed: false,
  remainingMs: 180_000,
  model: '1.1',
  content: {},
  ...changes,
})

export interface Deferred<Value> {
  promise: Promise<Value>
  resolve(value: Value): void
  reject(error: Error): void
}

/** An answer that the test gives when it wants to. */
export function deferred<Value>(): Deferred<Value> {
  let settlers!: Omit<Deferred<Value>, 'promise'>
  const promise = new Promise<Value>((resolve, reject) => (settlers = { resolve, reject }))
  return { promise, ...settlers }
}

/** Runs a composable in a scope that ends with the test. */
export function inScope<Result>(use: () => Result): Result {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return scope.run(use)!
}

export async function fakeOnboardingService() {
  localStorage.clear()
  sessionStorage.clear()
  const pinia = createPinia()
  createApp({}).use(pinia)
  setActivePinia(pinia)
  const locks = { request: (_name: string, _options: object, work: () => unknown) => work() }
  Object.defineProperty(navigator, 'locks', { configurable: true, value: locks })
  await ensureClientInstanceId()

  /** Each named by the end of its path: `sessions` creates, `s1` reads, `finish` finishes. */
  const calls: { name: string; path: string; body: Fields }[] = []
  const sessions = new Map<string, OnboardingSession>()
  /** By the same names: the data of the answer, or a whole response. */
  const answers: Record<string, (body: Fields) => unknown> = {
    sessions(body) {
      const session = sessionOf(`s${sessions.size + 1}`, body)
      sessions.set(session.id, session)
      return session
    },
    resolve: () => ({ model: '1.1', wsEndpoint: '/ws/trial', ticket: 'a b' }),
    tts: ({ sentenceId }) => ({ audio: `sound ${String(sentenceId)}` }),
  }
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const path = url.replace(/.*\/api\/onboarding/, '')
    const name = path.split('/').at(-1)!
    const body: Fields = JSON.parse(String(init.body ?? '{}'))
    calls.push({ name, path, body })
    const aborted = new Promise<never>((_, reject) =>
      init.signal?.addEventListener('abort', () => reject(new DOMException('Aborted', 'AbortError'))),
    )
    const data = (await Promise.race([answers[name]?.(body), aborted])) ?? sessions.get(name)
    return data instanceof Response ? data : Response.json({ success: true, data })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  return { calls, answers, sessions, names: (): string[] => calls.map(({ name }) => name) }
}

export type FakeOnboardingService = Awaited<ReturnType<typeof fakeOnboardingService>>
