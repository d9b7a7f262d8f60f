/*
 * Checks which token a socket address is given and how a close is judged against the stored
 * sign-in. The account store and the HTTP call are mocks, while the stored credentials are a real
 * record in localStorage that each test can change. Every test starts signed in as user 42 with
 * the new token.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { currentSessionWsUrl, forgetSessionProbe, recoverSessionFromWs } from './socketSession'

/**
 * Mock factories are hoisted above the imports, so what they use must be hoisted too.
 */
const auth = vi.hoisted(() => ({ syncCredentials: vi.fn(), invalidateCredentials: vi.fn() }))
const get = vi.hoisted(() => vi.fn())
vi.mock('@/core/account', () => ({ useAuthStore: () => auth }))
vi.mock('@/core/http', () => ({ callService: get }))

/**
 * Only the middle part carries data. Two tokens with the same id and region but another sid belong
 * to one account.
 */
const token = (id: number, sid: string): string =>
  `h.${btoa(JSON.stringify({ id, region: 'global', sid }))}.s`
const address = (value: string, host = 'localhost:8080'): string =>
  `ws://${host}/api/ws/asr?token=${encodeURIComponent(value)}&lang=en-US`

const OLD = token(42, 'old')
const NEW = token(42, 'new')

function store(value: string | null, userId: string | null = '42'): void {
  const record = { version: 1, token: value, userId, region: 'global' }
  localStorage.setItem('rovuze_auth_credentials_v1', JSON.stringify(record))
}

beforeEach(() => {
  vi.clearAllMocks()
  get.mockResolvedValue({})
  store(NEW)
  // The remembered probes live in the module and outlast a test, so an earlier answer for this
  // token would otherwise be used again.
  forgetSessionProbe(address(NEW))
})

it('connects with the token that the account has now', () => {
  const url = new URL(currentSessionWsUrl(address(`Bearer ${OLD}`)))
  expect(url.searchParams.get('token')).toBe(NEW)
  expect(url.searchParams.get('lang')).toBe('en-US')
  expect(currentSessionWsUrl('ws://localhost:8080/x')).toBe('ws://localhost:8080/x')
})

it.each([
  ['another account', token(7, 'x'), 'localhost:8080', 'session_identity_changed'],
  ['a host that is not the service', OLD, 'api.evil.example', 'socket_address_not_allowed'],
])('never hands the token to %s', (_name, value, host, message) => {
  // The second address holds a token of the right account, so it passes the account check and
  // fails on its host.
  expect(() => currentSessionWsUrl(address(value, host))).toThrow(message)
  expect(auth.syncCredentials).not.toHaveBeenCalled()
})

it('judges a close by what is stored now', async () => {
  // An address without a token has no sign-in to lose, so even a refusal gives true.
  await expect(recoverSessionFromWs('ws://localhost:8080/x', true)).resolves.toBe(true)
  await expect(recoverSessionFromWs(address(token(7, 'x')), false)).resolves.toBe(false)
  // The refused token is older than the stored one of the same account: the store is synced and a
  // reconnection can go on.
  await expect(recoverSessionFromWs(address(OLD), true)).resolves.toBe(true)
  expect(auth.syncCredentials).toHaveBeenCalledOnce()
  expect(auth.invalidateCredentials).not.toHaveBeenCalled()

  // Here the refused token is the stored one itself, so the sign-in is over.
  await expect(recoverSessionFromWs(address(NEW), true)).resolves.toBe(false)
  expect(auth.invalidateCredentials).toHaveBeenCalledWith(
    expect.objectContaining({ token: NEW, userId: '42' }),
  )
  expect(get).not.toHaveBeenCalled()
})

it('asks the service once for each token, until a connection with it opens', async () => {
  get.mockRejectedValueOnce(new Error('offline'))
  // The second call finds the first one's promise in the map, so both share one request. Its
  // failure proves nothing, and the token is still stored: true.
  const answers = [recoverSessionFromWs(address(NEW), false), recoverSessionFromWs(address(NEW), false)]
  await expect(Promise.all(answers)).resolves.toEqual([true, true])
  expect(get).toHaveBeenCalledOnce()

  forgetSessionProbe(address(NEW))
  // Plays the HTTP client clearing a refused token. The stored record decides, not the outcome of
  // the request.
  get.mockImplementationOnce(async () => store(null, null))
  await expect(recoverSessionFromWs(address(NEW), false)).resolves.toBe(false)
  expect(get).toHaveBeenCalledTimes(2)
})
