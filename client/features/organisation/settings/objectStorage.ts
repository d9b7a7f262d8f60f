/** Puts one file into object storage with temporary keys. No error of this file carries a key or a signed address. */
import { AwsClient } from 'aws4fetch'
import { blobToBase64, isApp, phonePlugin } from '@/core/platform'
import type { EnterpriseLogoUploadToken } from '@shared/service/organisation'

const SIGNED_ADDRESS_SECONDS = 300
const UPLOAD_LIMIT_MS = 60_000
const TOO_MANY_REQUESTS = 429
const LOOPBACK = /^http:\/\/(127\.0\.0\.1|localhost)[:/]/

interface NativeHttp {
  request(options: object): Promise<{ status: number }>
}

export class UploadError extends Error {
  override readonly name = 'UploadError'
  readonly code: string | undefined

  constructor(readonly status?: number) {
    super('Enterprise logo upload failed')
    this.code = status === TOO_MANY_REQUESTS ? 'logo.uploadRateLimited' : undefined
  }
}

/** Always by HTTPS, with the bucket in the host's name; only a storage on this machine has neither. */
export function objectAddress({ endpoint, bucket }: EnterpriseLogoUploadToken, key: string): string {
  const path = key.split('/').map(encodeURIComponent).join('/')
  if (LOOPBACK.test(endpoint)) return `${endpoint}/${bucket}/${path}`
  return `https://${bucket}.${endpoint.replace(/^https?:\/\/|\/+$/g, '')}/${path}`
}

/** Signed in its headers, since a browser prints the address of a failed request in its console. */
async function putByBrowser(client: AwsClient, address: string, file: File): Promise<number> {
  const timeLimit = new AbortController()
  const timer = setTimeout(() => timeLimit.abort(), UPLOAD_LIMIT_MS)
  try {
    const headers = { 'Content-Type': file.type }
    const request = {
      method: 'PUT',
      headers,
      body: file,
      signal: timeLimit.signal,
      aws: { allHeaders: true },
    }
    return (await client.fetch(address, request)).status
  } finally {
    clearTimeout(timer)
  }
}

/** The storage doesn't answer the origin of the phone's web view, so the shell sends the file. */
async function putByPhone(client: AwsClient, address: string, file: File): Promise<number | undefined> {
  const headers = { 'Content-Type': file.type }
  const { url } = await client.sign(`${address}?X-Amz-Expires=${SIGNED_ADDRESS_SECONDS}`, {
    method: 'PUT',
    headers,
    aws: { signQuery: true, allHeaders: true },
  })
  const data = await blobToBase64(file)
  const request = { url, method: 'PUT', headers, data, dataType: 'file', disableRedirects: true }
  return (await phonePlugin<NativeHttp>('CapacitorHttp')?.request(request))?.status
}

/** Answers the address of the stored object. */
export async function putObject(token: EnterpriseLogoUploadToken, key: string, file: File): Promise<string> {
  const client = new AwsClient({
    accessKeyId: token.accessKeyId,
    secretAccessKey: token.accessKeySecret,
    sessionToken: token.securityToken,
    service: 's3',
    retries: 0,
  })
  const address = objectAddress(token, key)
  // The transport's own error may quote the request.
  const status = await (isApp() ? putByPhone : putByBrowser)(client, address, file).catch(() => undefined)
  if (status === undefined || status < 200 || status > 299) throw new UploadError(status)
  return address
}
