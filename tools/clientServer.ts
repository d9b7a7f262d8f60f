/*
 * Serves a built client on this machine and puts the running service's address into its scripts as
 * they go out. A request's path is checked and decoded, `readServed` finds and adapts the file,
 * and `send` adds the headers or answers that nothing has changed. Files are read anew for each
 * request, so a new build shows without a restart.
 */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { listen } from '../local/service/listen'
import { requestAddress } from '../local/service/requestAddress'
import { sendBody } from '../local/service/sendBody'
import { CLIENT_DIST, LOCAL_API_BASE, LOCAL_CN_BASE } from './clientBuild'

/**
 * `readServed` also compares with this value: only files of this type are searched for the built
 * address.
 */
const SCRIPT = 'text/javascript; charset=utf-8'
const TYPES: Record<string, string> = {
  '.aac': 'audio/aac',
  '.avif': 'image/avif',
  '.css': 'text/css',
  '.flac': 'audio/flac',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': SCRIPT,
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.mjs': SCRIPT,
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.otf': 'font/otf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

/** The page brings the rest of its policy along; only a header can say who may frame it. */
const SECURITY_HEADERS = {
  'content-security-policy': "frame-ancestors 'self'",
  'referrer-policy': 'strict-origin-when-cross-origin',
  'x-content-type-options': 'nosniff',
}

export interface ClientServer {
  url: string
  port: number
  close(): Promise<void>
}

interface ServedFile {
  type: string
  body: Buffer
  /** Its name changes whenever its content does. */
  isImmutable: boolean
}

const withoutScheme = (base: string): string => base.replace(/^http/, '')

async function readServed(
  folder: string,
  path: string,
  apiBase: string,
  cnBase: string,
): Promise<ServedFile | null> {
  const file = join(folder, path)
  // The separator matters: without it, a neighbour such as `dist-old` would pass as part of
  // `dist`. The folder has to be absolute and without a separator at its end.
  if (!file.startsWith(folder + sep)) return null
  // No such file: the page's own router decides.
  const body = await readFile(file).catch(() => null)
  // An empty file is still a Buffer, which is truthy, and is served. A folder can't be read and
  // ends here as null.
  if (!body) return null
  const type = TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'
  // The base for `cn` begins with this one, so the script is split at the longer address first.
  // The other way round, its `/region-cn` would stay behind the new base.
  const builtBase = withoutScheme(LOCAL_API_BASE)
  if (type !== SCRIPT || !body.includes(builtBase))
    return { type, body, isImmutable: path.startsWith('/assets/') }
  // Kept by a browser, this script would call the service at the port of an earlier start.
  const script = body
    .toString()
    .split(LOCAL_CN_BASE)
    .map((part) => part.replaceAll(builtBase, withoutScheme(apiBase)))
    .join(cnBase)
  return { type, body: Buffer.from(script), isImmutable: false }
}

async function send(
  request: IncomingMessage,
  response: ServerResponse,
  { type, body, isImmutable }: ServedFile,
): Promise<void> {
  // Taken after the rewriting, so another service address gives another tag. It is weak because
  // the compressed and the plain body share it.
  const etag = `W/"${createHash('sha1').update(body).digest('base64url')}"`
  const headers = {
    ...SECURITY_HEADERS,
    etag,
    'cache-control': isImmutable ? 'public, max-age=31536000, immutable' : 'no-cache',
    vary: 'accept-encoding',
  }
  // Only one tag, exactly as sent, counts as a match; a list of tags gets the full body.
  if (request.headers['if-none-match'] === etag) return void response.writeHead(304, headers).end()
  await sendBody(response, 200, { ...headers, 'content-type': type }, body)
}

/**
 * Serves the built client, on the next free port when this one is taken. A local build is pointed at the
 * service that really runs.
 */
export async function serveClient(
  wantedPort: number,
  apiBase: string,
  dist = CLIENT_DIST,
  cnBase = apiBase,
): Promise<ClientServer> {
  // Made absolute here, since `readServed` compares the beginnings of paths.
  const read = (path: string) => readServed(resolve(dist), path, apiBase, cnBase)
  const server = createServer(async (request, response) => {
    const address = requestAddress(request)
    if (!address) return void response.writeHead(400).end()
    // Throws on a broken escape such as `/100%`, so those have to be turned away above.
    const path = decodeURIComponent(address.pathname)
    // `/global/records` falls back to the page, while a missing `/assets/gone.js` stays a 404 and
    // isn't answered with HTML.
    const found = (await read(path)) ?? (extname(path) ? null : await read('/index.html'))
    if (found) await send(request, response, found)
    else response.writeHead(404).end()
  })
  // May differ from the wanted port, so the address is built from this one.
  const port = await listen(server, wantedPort)
  return {
    url: `http://127.0.0.1:${port}`,
    port,
    async close() {
      // Connections kept alive would otherwise hold up the callback of `close`.
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
    },
  }
}
