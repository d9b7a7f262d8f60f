/** Requests of the shell's own process, and of its updater. */
import { type ClientRequest, request as plainRequest, type RequestOptions } from 'node:http'
import { request as secureRequest } from 'node:https'
import { hostSettings } from './settings'

/** A test serves a host of the outside world on this machine. */
function reroute(address: string): URL {
  const { origin, pathname, search } = new URL(address)
  return new URL(pathname + search, hostSettings.servedLocally[origin] ?? origin)
}

export const net = {
  fetch: (address: string, request?: RequestInit): Promise<Response> => fetch(reroute(address), request),

  request({ protocol, hostname, port, path, method, headers }: RequestOptions): ClientRequest {
    const url = reroute(`${protocol}//${hostname}${port ? `:${port}` : ''}${path}`)
    return (url.protocol === 'https:' ? secureRequest : plainRequest)(url, { method, headers })
  },
}
