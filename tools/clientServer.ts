import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, normalize, sep } from 'node:path'
import { CLIENT_DIST, LOCAL_API_BASE } from './clientBuild'

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
}

export interface ClientServer {
  url: string
  close(): Promise<void>
}

/** Serves the built client. A local build is pointed at the service that really runs. */
export async function serveClient(port: number, apiBase: string): Promise<ClientServer> {
  const [from, to] = [LOCAL_API_BASE, apiBase].map((base) => base.replace(/^http/, ''))

  async function read(path: string): Promise<{ type: string; body: Buffer | string } | null> {
    const type = TYPES[extname(path)]
    const file = normalize(join(CLIENT_DIST, path))
    if (!type || !file.startsWith(normalize(CLIENT_DIST) + sep)) return null
    try {
      const body = await readFile(file)
      return {
        type,
        body: type.startsWith('text/javascript') ? body.toString().replaceAll(from!, to!) : body,
      }
    } catch {
      return null // no such file: the page's own router decides
    }
  }

  const server = createServer((request, response) => {
    const path = decodeURIComponent(new URL(request.url ?? '/', 'http://localhost').pathname)
    void (async () => {
      const found = (await read(path)) ?? (extname(path) ? null : await read('/index.html'))
      if (!found) return response.writeHead(404).end()
      const isNamedByContent = path.startsWith('/assets/')
      response.writeHead(200, {
        'content-type': found.type,
        'cache-control': isNamedByContent ? 'public, max-age=31536000, immutable' : 'no-cache',
      })
      return response.end(found.body)
    })()
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
