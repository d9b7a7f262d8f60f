/** Stands in for the object storage: temporary keys for one logo, signed uploads, and the pictures. */
import { randomUUID } from 'node:crypto'
import { AwsV4Signer } from 'aws4fetch'
import {
  type EnterpriseLogoUploadToken,
  LOGO_MAX_BYTES,
  LOGO_TYPES,
} from '../../../src/shared/service/organisation'
import { type Answer, type Call, type Routes, text } from '../http'
import type { World } from '../world'
import type { Organisation } from './model'

const STORAGE_PATH = '/_storage'
const BUCKET = 'logos'
/**
 * A quarter of an hour, in milliseconds.
 */
const KEYS_MS = 900_000

interface Grant {
  token: EnterpriseLogoUploadToken
  expiresAt: number
}

/** By security token. */
const grants = (world: World): Map<string, Grant> => world.area('logo grants', () => new Map())
/** By path. */
const pictures = (world: World): Map<string, { type: string; bytes: Buffer }> =>
  world.area('logos', () => new Map())

export function issueUploadToken(
  world: World,
  { id }: Organisation,
  base: string,
): EnterpriseLogoUploadToken {
  // Grants that have run out are cleared whenever a new one is issued. A Map allows entries to be
  // deleted while it is being walked.
  for (const [key, { expiresAt }] of grants(world)) if (expiresAt < Date.now()) grants(world).delete(key)
  // The path and the prefix together limit where these keys can write: for organisation 7, names
  // that begin with 7/logo- and this one random id.
  const token = {
    endpoint: base + STORAGE_PATH,
    bucket: BUCKET,
    accessKeyId: randomUUID(),
    accessKeySecret: randomUUID(),
    securityToken: randomUUID(),
    uploadPath: `${id}/`,
    fileNamePrefix: `logo-${randomUUID()}`,
  }
  // Filed under the security token because the upload brings that along, which is how its route
  // finds the secret to check against.
  grants(world).set(token.securityToken, { token, expiresAt: Date.now() + KEYS_MS })
  return token
}

/** The path of a picture that was uploaded for this organisation. */
export function findUpload(world: World, { id }: Organisation, address: string): string | undefined {
  // An address that cannot be parsed gives an empty path and so no upload. Only the path is looked
  // at, not the host.
  const path = URL.parse(address)?.pathname ?? ''
  // The slash after the id matters: without it, organisation 7 would also match the folder of
  // organisation 71.
  return path.startsWith(`${STORAGE_PATH}/${BUCKET}/${id}/`) && pictures(world).has(path) ? path : undefined
}

export function replaceLogo(world: World, organisation: Organisation, path: string | null): void {
  // Setting the same path again must not delete the picture that is still in use. Null removes the
  // logo together with its picture.
  if (organisation.logo && organisation.logo !== path) pictures(world).delete(organisation.logo)
  organisation.logo = path
}

/** Signs the request again, as it came: in its headers, or in its address. */
async function isSigned(call: Call, { token }: Grant): Promise<boolean> {
  // Works on a copy, because the signature is taken out of it below and the call's own query has
  // to stay whole.
  const query = new URLSearchParams(call.query as URLSearchParams)
  // Read before it is removed: a signature cannot be part of what it signs, so the address is
  // signed again without it.
  const inAddress = query.get('X-Amz-Signature')
  query.delete('X-Amz-Signature')
  // The result matches only if everything equals what the client signed, including its own time,
  // which is therefore taken from the request and not from the clock. With allHeaders the content
  // type is signed too, which the signer would otherwise skip.
  const signer = new AwsV4Signer({
    url: `${call.base}${call.path}?${query}`,
    method: 'PUT',
    headers: { 'content-type': text(call.headers['content-type']) },
    accessKeyId: token.accessKeyId,
    secretAccessKey: token.accessKeySecret,
    sessionToken: token.securityToken,
    service: 's3',
    datetime: query.get('X-Amz-Date') ?? text(call.headers['x-amz-date']),
    signQuery: inAddress !== null,
    allHeaders: true,
  })
  // In the headers the whole authorization line is compared, in the address only the signature.
  return inAddress === null
    ? (await signer.authHeader()) === call.headers.authorization
    : (await signer.signature()) === inAddress
}

const answerWith = (status: number, words: string): Answer => ({ plain: words, type: 'text/plain', status })

export const logoStorageRoutes = (world: World): Routes => ({
  [`PUT ${STORAGE_PATH}/${BUCKET}/{folder}/{name}`]: async (call) => {
    // The token travels in the address or in a header, depending on how the client signed.
    const securityToken = call.query.get('X-Amz-Security-Token') ?? text(call.headers['x-amz-security-token'])
    const grant = grants(world).get(securityToken)
    const key = `${call.params.folder}/${call.params.name}`
    // Three conditions before the signature is worked out: a known token, one that has not run
    // out, and a name that begins with the path and prefix it was issued for.
    const isGranted =
      grant &&
      grant.expiresAt > Date.now() &&
      key.startsWith(grant.token.uploadPath + grant.token.fileNamePrefix)
    if (!isGranted || !(await isSigned(call, grant))) return answerWith(403, 'Access denied')
    const type = text(call.headers['content-type'])
    // Type and size are checked only once the request has proved its right to upload, so others
    // learn nothing but the 403.
    if (!LOGO_TYPES.includes(type) || call.raw.length > LOGO_MAX_BYTES) return answerWith(400, 'Not a logo')
    // Stored under the full path of the request, which is what findUpload looks for and what the
    // GET route below serves.
    pictures(world).set(call.path, { type, bytes: call.raw })
    return answerWith(200, '')
  },
  [`GET ${STORAGE_PATH}/${BUCKET}/{folder}/{name}`]: ({ path }) => {
    const picture = pictures(world).get(path)
    return picture ? { plain: picture.bytes, type: picture.type } : answerWith(404, 'No such picture')
  },
})
