/** Requests of the shell's own process, and of its updater. */
import { type ClientRequest, request as plainRequest, type RequestOptions } from 'node:http'
import { request as secureRequest } from 'node:https'
import { hostSettings } from './settings'

/** A test serves a host of the outside world on this machine. */
function reroute(address: string): URL {
  const { origin, pathname, search } = new URL(address)
  return new URL(pathname + search, hostSettings.servedLocally[origin] ?? origin)
}

/** A request of Electron's shows nothing of its connection, so a limit for that never begins. */
function withoutSocket(request: ClientRequest): ClientRequest {
  const on = request.on.bind(request)
  const listen = (...[name, listener]: Parameters<typeof on>) =>
    name === 'socket' ? request : on(name, listener)
  return Object.assign(request, { on: listen })
}

export const net = {
  fetch: (address: string, request?: RequestInit): Promise<Response> => fetch(reroute(address), request),

  request({ protocol, hostname, port, path, method, headers }: RequestOptions): ClientRequest {
    const url = reroute(`${protocol}//${hostname}${port ? `:${port}` : ''}${path}`)
    return withoutSocket((url.protocol === 'https:' ? secureRequest : plainRequest)(url, { method, headers }))
  },
}
