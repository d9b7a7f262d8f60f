/** The client for every HTTP call to the service. */
import { type AxiosInstance, type AxiosProgressEvent, type AxiosResponse, create as createAxios } from 'axios'
import { safeParse } from 'valibot'
import { getWebBuildVersion, getWebVersion, getWebVersionCode } from '../platform/build'
import { getCurrentApiBaseUrl } from '../region/addresses'
import { getCurrentRegion } from '../region/region'
import { receiveAnswer } from './answer'
import { CallProgress } from './callProgress'
import { receiveFailure } from './failure'
import { prepareCall } from './prepare'
import type { PreparedCall, RequestOptions } from './types'

const TIMEOUT_MS = 10_000
/** However slowly data comes. */
const LONGEST_CALL_MS = 300_000
const SAME_ORIGIN_BASE = '/api'

let heardAt = Number.NEGATIVE_INFINITY
/** When data came last, on the page's own clock. A service that fails has said nothing. */
export const getHeardAt = (): number => heardAt

/** Lets the limit count from the last data that came: on a thin line a long answer takes its time. */
function extendLimit(limitMs: number) {
  const askedAt = performance.now()
  return ({ event }: AxiosProgressEvent): void => {
    const exchange: unknown = event?.target
    if (!(exchange instanceof XMLHttpRequest)) return
    const now = performance.now()
    if (exchange.status < 500) heardAt = now
    // The platform counts from the beginning of the request.
    exchange.timeout = Math.min(now - askedAt + limitMs, LONGEST_CALL_MS)
  }
}

export class HttpClient {
  instance: AxiosInstance | null = null

  createInstance(): AxiosInstance {
    const base = getCurrentApiBaseUrl()
    const instance = createAxios({
      baseURL: base === SAME_ORIGIN_BASE ? base : `${base}/api`,
      timeout: TIMEOUT_MS,
      // There is none, and while axios looks for one, its own clock limits the whole call.
      xsrfCookieName: '',
      headers: {
        'Content-Type': 'application/json',
        'X-Region': getCurrentRegion(),
        'X-Web-Version': getWebVersion(),
        'X-Web-Version-Code': String(getWebVersionCode()),
        'X-Build-Version': getWebBuildVersion(),
      },
    })
    this.setupInterceptors(instance)
    return instance
  }

  ensureInstance(): AxiosInstance {
    this.instance ??= this.createInstance()
    return this.instance
  }

  /** Takes up the current region; calls on their way end as they began. */
  reinitialize(): void {
    this.instance = this.createInstance()
  }

  setupInterceptors(instance: AxiosInstance): void {
    instance.interceptors.request.use((config) => prepareCall(config as PreparedCall))
    // axios expects its hooks to hand on a response; the last one here unwraps it for the caller.
    instance.interceptors.response.use(
      receiveAnswer as (response: AxiosResponse) => Promise<AxiosResponse>,
      (error: unknown) => receiveFailure(error, (call) => instance.request(call)),
    )
  }

  /** Without a schema the answer is `unknown`: its type can only come from the schema. */
  async request<T = unknown>({ schema, ...options }: RequestOptions<T>): Promise<T> {
    const parseAnswer = schema && ((data: unknown) => safeParse(schema, data))
    const progress = new CallProgress()
    const onDownloadProgress = extendLimit(options.timeout ?? TIMEOUT_MS)
    try {
      const call = { ...options, onDownloadProgress, progress, parseAnswer }
      const answer: unknown = await this.ensureInstance().request(call)
      return answer as T
    } finally {
      progress.uncover()
    }
  }

  get<T = unknown>(url: string, options?: RequestOptions<T>): Promise<T> {
    return this.request<T>({ ...options, url, method: 'get' })
  }

  post<T = unknown>(url: string, data?: unknown, options?: RequestOptions<T>): Promise<T> {
    return this.request<T>({ ...options, url, data, method: 'post' })
  }

  put<T = unknown>(url: string, data?: unknown, options?: RequestOptions<T>): Promise<T> {
    return this.request<T>({ ...options, url, data, method: 'put' })
  }

  patch<T = unknown>(url: string, data?: unknown, options?: RequestOptions<T>): Promise<T> {
    return this.request<T>({ ...options, url, data, method: 'patch' })
  }

  delete<T = unknown>(url: string, options?: RequestOptions<T>): Promise<T> {
    return this.request<T>({ ...options, url, method: 'delete' })
  }
}

export const request = new HttpClient()
