/*
 * Tries the client server over real connections, on a tiny built client in a temporary folder.
 * `serve` starts a server for one test and has it closed afterwards; `statusOf` sends paths that
 * `fetch` would change, and the other requests go through `fetch`. One test turns the same raw
 * requests on the local service.
 */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { startService } from '../local/service/server'
import { LOCAL_API_BASE } from './clientBuild'
import { serveClient } from './clientServer'

let root: string
beforeAll(() => {
  root = mkdtempSync(join(tmpdir(), 'rovuze-served-'))
  mkdirSync(join(root, 'dist/assets'), { recursive: true })
  // Lies beside the served folder, so a path that climbs out of `dist` would really find
  // something.
  writeFileSync(join(root, 'secret.json'), '{}')
  writeFileSync(join(root, 'dist/index.html'), 'page')
  writeFileSync(join(root, 'dist/assets/base.js'), `fetch('${LOCAL_API_BASE}')`)
  writeFileSync(join(root, 'dist/assets/chime.mp3'), 'sound')
})
afterAll(() => rmSync(root, { recursive: true }))

async function serve(apiBase = LOCAL_API_BASE, port = 0) {
  const client = await serveClient(port, apiBase, join(root, 'dist'))
  onTestFinished(() => client.close())
  return client
}

/** The status for a path exactly as written, which `fetch` would tidy up; NaN when the line is cut. */
async function statusOf(port: number, path: string, headers = 'Connection: close'): Promise<number> {
  const socket = connect(port, '127.0.0.1')
  await once(socket, 'connect')
  socket.write(`GET ${path} HTTP/1.1\r\nHost: here\r\n${headers}\r\n\r\n`)
  // The reply has to end before its text is complete, hence `Connection: close`. "HTTP/1.1 404 Not
  // Found" gives 404; an empty reply has no second word and gives NaN.
  return Number((await text(socket)).split(' ')[1])
}

// The escaped slash keeps `..` from being resolved before the server decodes the path. The last
// path has no extension, so it gets the page instead of a 404.
it.each([
  ['/100%', 400],
  ['//', 400],
  ['/..%2fsecret.json', 404],
  ['/assets/%00.js', 404],
  ['/global/records', 200],
])('answers %s with %i', async (path, status) => {
  expect(await statusOf((await serve()).port, path)).toBe(status)
})

it('sends the headers that README asks of every server, but for the one that needs https', async () => {
  const { headers } = await fetch((await serve()).url)
  const asked = readFileSync('README.md', 'utf8').match(/^\w+(-\w+)+: .+$/gm) ?? []
  const sent = asked.filter((line) => headers.get(line.split(': ')[0]!) === line.split(': ')[1])
  // A header added to README fails here if the server sends it, and in the next expectation if it
  // doesn't.
  expect(sent).toHaveLength(3)
  expect(asked.filter((line) => !sent.includes(line))).toEqual([
    'Strict-Transport-Security: max-age=31536000',
  ])
})

it('the local service outlives malformed addresses too', async () => {
  const service = await startService()
  onTestFinished(() => service.close())
  // The socket is closed without a status. The request after it shows that the service still
  // answers.
  expect(await statusOf(service.port, '//', 'Connection: Upgrade\r\nUpgrade: websocket')).toBeNaN()
  expect(await statusOf(service.port, '/api/trans_task/100%')).toBe(400)
})

it('takes another port when its own is taken', async () => {
  // The first server still holds the port that the second one asks for.
  const second = await serve(LOCAL_API_BASE, (await serve()).port)
  expect((await fetch(`${second.url}/assets/chime.mp3`)).headers.get('content-type')).toBe('audio/mpeg')
})

it('compresses texts for whoever takes them so', async () => {
  const { url } = await serve()
  // `fetch` unpacks the body by itself, so only the header tells whether it was compressed.
  const sent = async (path: string, encoding: string): Promise<unknown[]> => {
    const response = await fetch(url + path, { headers: { 'accept-encoding': encoding } })
    return [response.headers.get('content-encoding'), await response.text()]
  }
  expect(await sent('/', 'gzip, br')).toEqual(['gzip', 'page'])
  expect(await sent('/', 'identity')).toEqual([null, 'page'])
  expect(await sent('/assets/chime.mp3', 'gzip')).toEqual([null, 'sound'])
})

it('lets no browser keep the port of an earlier service', async () => {
  const before = await fetch(`${(await serve('http://127.0.0.1:1111')).url}/assets/base.js`)
  expect(before.headers.get('cache-control')).toBe('no-cache')
  // Both servers read the same file but put in different ports. The tag covers the rewritten text,
  // so the old one must bring the new script and not a 304.
  const headers = { 'if-none-match': before.headers.get('etag')! }
  const after = await fetch(`${(await serve('http://127.0.0.1:2222')).url}/assets/base.js`, { headers })
  expect(await after.text()).toBe("fetch('http://127.0.0.1:2222')")
})
