/** A signed-in user, stores of their own and a ruled clock, above a service whose answers a test decides. */
import { createPinia, disposePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { useAuthStore, type UserInfo } from '@/core/account'
import { request } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'

/** What is thrown fails the call. */
type Responder = (body: unknown) => unknown

export const pass = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)

export function refuse(): never {
  throw new Error('refused')
}

/** An answer that comes when the test says so. */
export function later(): { respond: Responder; give(answer: unknown): Promise<unknown> } {
  let resolve: (answer: unknown) => void
  const answer = new Promise((settle) => (resolve = settle))
  return {
    respond: () => answer,
    give(given) {
      resolve(given)
      return pass()
    },
  }
}

export function signInAs(id: number | null): void {
  const auth = useAuthStore()
  const token = id === null ? null : tokenOf({ id, region: 'global' })
  auth.syncCredentials({ version: 1, token, userId: id === null ? null : String(id), region: 'global' })
  // The service may write as text what is a number elsewhere.
  if (id !== null) auth.user = { id: String(id) } as UserInfo
}

/** `answers` is by "METHOD /path", and may be changed while the test runs. */
export function createAssistantFixture(answers: Record<string, Responder>) {
  vi.useFakeTimers()
  localStorage.clear()
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const calls: { route: string; body: unknown }[] = []
  for (const method of ['get', 'delete', 'post', 'put', 'patch'] as const) {
    vi.spyOn(request, method).mockImplementation(async (url: string, given?: unknown) => {
      const route = `${method.toUpperCase()} ${url}`
      const body = method === 'delete' ? (given as { data: unknown }).data : given
      calls.push({ route, body })
      return (answers[route] ?? refuse)(body) as never
    })
  }
  const pinia = createPinia()
  createApp({}).use(pinia)
  signInAs(7)
  onTestFinished(() => {
    disposePinia(pinia)
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  return {
    pinia,
    answers,
    sent: (route: string): unknown[] => calls.filter((call) => call.route === route).map(({ body }) => body),
  }
}
