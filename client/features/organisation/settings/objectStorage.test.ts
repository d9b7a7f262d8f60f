// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest'
import { putObject } from './objectStorage'

type NativeRequest = (options: { url: string }) => Promise<{ status: number }>
/**
 * Hoisted because `vi.mock` is moved above the other declarations, and its factory reads this
 * object.
 */
const phone = vi.hoisted(() => ({ isApp: false, request: vi.fn<NativeRequest>() }))
vi.mock(import('@/core/platform'), () => ({
  isApp: () => phone.isApp,
  phonePlugin: (() => phone) as never,
  blobToBase64: async () => 'UE5H',
}))
afterEach(() => {
  phone.isApp = false
  vi.unstubAllGlobals()
})

/**
 * The three credentials share a prefix, so the last check below finds any of them by one search.
 */
const TOKEN = {
  endpoint: 'http://storage.example/',
  bucket: 'logos',
  accessKeyId: 'key-id',
  accessKeySecret: 'key-secret',
  securityToken: 'key-token',
  uploadPath: '',
  fileNamePrefix: '',
}
/**
 * The question mark in the key is encoded while its slash stays; the endpoint loses its scheme and
 * trailing slash, and gains the bucket in front.
 */
const ADDRESS = 'https://logos.storage.example/7/a.p%3Fng'
const put = () => putObject(TOKEN, '7/a.p?ng', new File(['PNG'], 'a', { type: 'image/png' }))

it('keeps the keys out of the address that a browser would log', async () => {
  const fetch = vi.fn<(request: Request) => Promise<Response>>(async () => new Response())
  vi.stubGlobal('fetch', fetch)
  expect(await put()).toBe(ADDRESS)
  // Equal to the bare address, so the signature can't be in the query.
  expect(fetch.mock.lastCall?.[0].url).toBe(ADDRESS)
})

it('lets a phone send to a signed address, and tells of its failures without quoting it', async () => {
  phone.isApp = true
  phone.request.mockResolvedValueOnce({ status: 200 })
  expect(await put()).toBe(ADDRESS)
  expect(phone.request.mock.lastCall?.[0].url).toMatch(/X-Amz-Expires=300&.*X-Amz-Signature=/)

  phone.request.mockResolvedValueOnce({ status: 403 })
  await expect(put()).rejects.toMatchObject({ status: 403 })
  // Stands for a transport whose error quotes the signed address, credentials included.
  phone.request.mockImplementationOnce(({ url }) => Promise.reject(new Error(url)))
  const failure = await put().catch((error: unknown) => error)
  expect(failure).toBeInstanceOf(Error)
  // An error's message and stack aren't enumerable, and `JSON.stringify` would skip them unless
  // their names were listed.
  expect(JSON.stringify(failure, Object.getOwnPropertyNames(failure))).not.toContain('key-')
})
