import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
// Compiled here once, so that no test's time has to pay for it.
import '.'

const RECORD = 'rovuze_auth_credentials_v1'
const tokenOf = (claims: unknown): string => `h.${btoa(JSON.stringify(claims)).replace(/=+$/, '')}.s`
const ADA = tokenOf({ id: 42, region: 'GLOBAL', sid: 's1', loginType: 'email' })
const signedIn = (token: string, userId: string | null, region = 'global') => ({
  version: 1,
  token,
  userId,
  region,
})
const EMPTY = { version: 1, token: null, userId: null, region: 'global' }
const stored = (): unknown => JSON.parse(localStorage.getItem(RECORD) ?? 'null')

/** One queue for each name, as the browser keeps it for all windows of an origin. */
function fakeLocks() {
  const ends = new Map<string, Promise<unknown>>()
  return {
    request(name: string, _options: unknown, work: () => Promise<unknown>): Promise<unknown> {
      const turn = (ends.get(name) ?? Promise.resolve()).then(work)
      ends.set(
        name,
        turn.catch(() => undefined),
      )
      return turn
    },
  }
}

/** Each call opens the client anew, as another window or a later start does. */
async function openWindow() {
  vi.resetModules()
  return import('.')
}

const useBrowser = (locks?: object): void => {
  vi.stubGlobal('navigator', { userAgent: '', language: 'en-US', languages: ['en-US'], locks })
}

beforeEach(() => {
  localStorage.clear()
  useBrowser(fakeLocks())
})
afterEach(() => vi.unstubAllGlobals())

describe('what a token says', () => {
  it('is read from its payload, whatever its letters', async () => {
    const { tokenIdentity, credentialIdentityKey } = await openWindow()
    expect(tokenIdentity(`bearer  ${ADA}`)).toEqual({
      userId: '42',
      region: 'global',
      loginType: 'email',
      sessionId: 's1',
    })
    expect(credentialIdentityKey(ADA)).toBe('42|global')
    expect(credentialIdentityKey(tokenOf({ id: 42 }))).toBe('42|')
    const payload = btoa(String.fromCharCode(...new TextEncoder().encode('{"id":"Zoë?>~"}')))
    expect(tokenIdentity(`h.${payload.replaceAll('+', '-').replaceAll('/', '_')}.s`).userId).toBe('Zoë?>~')
  })

  it.each([
    '',
    'opaque',
    'a.b.c',
    'a.%%.c',
    `h.${btoa('null')}.s`,
    tokenOf({ region: 'cn' }),
    tokenOf({ id: null }),
  ])('is nobody for %j', async (token) => {
    const { tokenIdentity, credentialIdentityKey } = await openWindow()
    expect(tokenIdentity(token).userId).toBeNull()
    expect(credentialIdentityKey(token)).toBe('anonymous')
  })
})

describe('the stored record', () => {
  it.each([
    '{',
    'null',
    '[]',
    JSON.stringify({ ...signedIn(ADA, '42'), version: '1' }),
    JSON.stringify({ version: 1, token: 5, userId: null, region: 'cn' }),
    JSON.stringify({ version: 1, token: ADA, userId: '42' }),
  ])('counts as signed out when it is %j, and is replaced at the next start', async (text) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    localStorage.setItem(RECORD, text)
    const { readCredentials, initAuthCredentialStore } = await openWindow()
    expect([readCredentials(), readCredentials()]).toEqual([EMPTY, EMPTY])
    expect(localStorage.getItem(RECORD)).toBe(text)
    await initAuthCredentialStore()
    expect(stored()).toEqual(EMPTY)
    expect(warn.mock.calls).toEqual([['AUTH_CREDENTIALS_CORRUPT']])
    warn.mockRestore()
  })

  it('keeps a record of a region that this client does not know', async () => {
    localStorage.setItem(RECORD, JSON.stringify(signedIn(ADA, '42', 'mars')))
    const { readCredentials } = await openWindow()
    expect(readCredentials()).toEqual(signedIn(ADA, '42', 'mars'))
  })

  it.each([
    [
      'a token',
      { loginType: 'email', token: ADA, user: { id: 42, token: ADA } },
      signedIn(ADA, '42'),
      { loginType: 'email', user: { id: 42 } },
    ],
    ['no token', { loginType: 'email' }, EMPTY, { loginType: 'email' }],
    ['nothing', undefined, EMPTY, {}],
  ])('is taken over from an older client that kept %s', async (_name, older, credentials, left) => {
    if (older) localStorage.setItem('auth', JSON.stringify(older))
    const { initAuthCredentialStore } = await openWindow()
    await initAuthCredentialStore()
    expect(stored()).toEqual(credentials)
    expect(JSON.parse(localStorage.getItem('auth') ?? '')).toEqual(left)
  })
})

describe('the commit section', () => {
  it('is the only place to write from, and tells everyone at once', async () => {
    const { commitAuthCredentials, runAuthCommit, subscribeCredentials } = await openWindow()
    expect(() => commitAuthCredentials(ADA, 'auth-commit-1')).toThrow('auth_commit_context_required')
    expect(stored()).toBeNull()

    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    const heard: unknown[] = []
    subscribeCredentials(() => {
      throw new Error('broken listener')
    })
    const unsubscribe = subscribeCredentials((credentials) => heard.push(credentials))
    let left = ''
    await runAuthCommit((context) => {
      commitAuthCredentials(`Bearer ${ADA}`, context, 'cn')
      expect(heard).toEqual([signedIn(ADA, '42', 'cn')])
      left = context
    })
    unsubscribe()
    expect(() => commitAuthCredentials(null, left)).toThrow('auth_commit_context_required')
    expect(stored()).toEqual(signedIn(ADA, '42', 'cn'))
  })

  it('admits one piece of work at a time, in order and across windows', async () => {
    const first = await openWindow()
    const second = await openWindow()
    const order: string[] = []
    const work = (name: string) => async (): Promise<void> => {
      order.push(`${name} begins`)
      await new Promise((resolve) => setTimeout(resolve))
      order.push(`${name} ends`)
      if (name === 'a') throw new Error('a fails')
    }
    const runs = [
      first.runAuthCommit(work('a')),
      second.runAuthCommit(work('b')),
      first.runAuthCommit(work('c')),
    ]
    expect((await Promise.allSettled(runs)).map(({ status }) => status)).toEqual([
      'rejected',
      'fulfilled',
      'fulfilled',
    ])
    expect(order).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends'])
  })

  it('is entered again with its id; without it the work waits for its end', async () => {
    const { runAuthCommit } = await openWindow()
    const order: string[] = []
    let later: Promise<unknown> = Promise.resolve()
    await runAuthCommit(async (context) => {
      later = runAuthCommit(() => order.push('outside'))
      await runAuthCommit((inner) => order.push(inner === context ? 'inside' : 'another'), context)
      order.push('end')
    })
    await later
    expect(order).toEqual(['inside', 'end', 'outside'])
  })

  it('is refused where windows cannot be kept apart, except in the phone shell', async () => {
    useBrowser()
    const { runAuthCommit, ensureClientInstanceId } = await openWindow()
    await expect(runAuthCommit(() => 1)).rejects.toThrow('auth_coordination_unavailable')
    await expect(ensureClientInstanceId()).rejects.toThrow('auth_coordination_unavailable')
    vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
    expect(await runAuthCommit(() => 1)).toBe(1)
    expect(await ensureClientInstanceId()).toMatch(/^ci_/)
  })
})

describe('the client instance id', () => {
  it('is created once for all windows', async () => {
    localStorage.setItem('rovuze_client_instance_id', 'not valid')
    const first = await openWindow()
    const second = await openWindow()
    expect(() => first.getClientInstanceId()).toThrow('client_instance_not_initialized')
    const ids = await Promise.all([first.ensureClientInstanceId(), second.ensureClientInstanceId()])
    expect(ids[0]).toMatch(/^ci_[0-9a-f]{32}$/)
    expect([ids[1], first.getClientInstanceId()]).toEqual([ids[0], ids[0]])
  })
})
