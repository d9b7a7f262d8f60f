import type { OutgoingHttpHeaders, ServerResponse } from 'node:http'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

/** Sound, pictures and documents are compressed already. */
const COMPRESSIBLE = /^text|json|wasm|svg|ttf|otf/
const compress = promisify(gzip)

/** Answers with the whole body. Texts are compressed for whoever takes them so. */
export async function sendBody(
  response: ServerResponse,
  status: number,
  headers: OutgoingHttpHeaders & { 'content-type': string },
  body: Buffer | string,
): Promise<void> {
  const isCompressed =
    COMPRESSIBLE.test(headers['content-type']) &&
    /\bgzip\b/.test(String(response.req.headers['accept-encoding']))
  const sent = isCompressed ? await compress(body) : Buffer.from(body)
  response.writeHead(status, {
    ...headers,
    'content-length': sent.length,
    ...(isCompressed && { 'content-encoding': 'gzip' }),
  })
  response.end(sent)
}
