/** A service below the HTTP client for tests: answers as the network would, and keeps what it was sent. */
import axios, { AxiosError, AxiosHeaders, type InternalAxiosRequestConfig } from 'axios'
import { vi } from 'vitest'
import { connectPort } from '../../port'
import { accountContextPort, loadingPort, toastPort } from '../ports'

export interface FakeAnswer {
  status?: number
  body?: unknown
  headers?: Record<string, string>
}

export type Responder = (call: InternalAxiosRequestConfig) => FakeAnswer | Promise<FakeAnswer>

export const ok = (data: unknown = null): FakeAnswer => ({ body: { success: true, code: 0, msg: '', data } })
export const refused = (code: number, msg = '', data: unknown = null): FakeAnswer => ({
  body: { success: false, code, msg, data },
})

let answerNow: (config: InternalAxiosRequestConfig) => Promise<FakeAnswer> = () => Promise.resolve(ok())

/** The client's transport: bodies arrive as text, and a status of failure is an error. */
axios.defaults.adapter = async (config) => {
  const { status = 200, body, headers } = await answerNow(config)
  const request = {}
  const isJson = typeof body === 'object' && body !== null && !(body instanceof Blob)
  const data: unknown = isJson ? JSON.stringify(body) : body
  const response = { status, statusText: '', data, headers: new AxiosHeaders(headers), config, request }
  if (status < 300) return response
  throw new AxiosError(`status ${status}`, AxiosError.ERR_BAD_REQUEST, config, request, response)
}

/** Each call takes the next answer; the last one stays. */
export function fakeService(...answers: (FakeAnswer | Responder)[]) {
  const calls: InternalAxiosRequestConfig[] = []
  answerNow = async (config) => {
    // A repetition works on the same headers, so each call's are kept as they were.
    calls.push({ ...config, headers: new AxiosHeaders(config.headers.toJSON() as Record<string, string>) })
    const next = answers[Math.min(calls.length, answers.length) - 1] ?? ok()
    return typeof next === 'function' ? next(config) : next
  }
  return { calls, header: (name: string, call = 0) => calls[call]?.headers.get(name) }
}

/** The interface around the client, reduced to what it was told. */
export function fakeInterface() {
  const toasts: string[] = []
  const masks = { opened: 0, closed: 0 }
  const workspace = {
    notFound: vi.fn<(message: string) => void>(),
    noPermission: vi.fn<(message: string) => void>(),
  }
  connectPort(toastPort, { error: (message) => void toasts.push(message) })
  connectPort(loadingPort, {
    open: () => {
      masks.opened += 1
      return { close: () => void (masks.closed += 1) }
    },
  })
  connectPort(accountContextPort, {
    handleEnterpriseAccountNotFound: workspace.notFound,
    handleNoPermission: workspace.noPermission,
  })
  return { toasts, masks, workspace }
}

export const tokenOf = (claims: Record<string, unknown>): string => `h.${btoa(JSON.stringify(claims))}.s`
