import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { commitAuthCredentials, runAuthCommit, subscribeCredentials } from './commit'
import { readCredentials } from './record'
import { initAuthCredentialStore } from './start'

const RECORD = 'rovuze_auth_credentials_v1'
const EMPTY = { version: 1, token: null, userId: null, region: 'global' }
const TOKEN = `h.${btoa('{"id":7}')}.s`

let otherWindow: Window
let frame: HTMLIFrameElement

beforeEach(async () => {
  localStorage.clear()
  frame = document.createElement('iframe')
  document.body.append(frame)
  otherWindow = frame.contentWindow as Window
  await initAuthCredentialStore()
})
afterEach(() => frame.remove())

it('waits while another window holds the section', async () => {
  let release = (): void => undefined
  const held = new Promise<void>((resolve) => (release = resolve))
  const holding = new Promise<void>((resolve) => {
    void otherWindow.navigator.locks.request('rovuze-auth-commit', () => {
      resolve()
      return held
    })
  })
  await holding
  const work = vi.fn<() => void>()
  const commit = runAuthCommit(work)
  await vi.waitFor(async () => {
    const { pending } = await navigator.locks.query()
    expect(pending?.map(({ name }) => name)).toContain('rovuze-auth-commit')
  })
  expect(work).not.toHaveBeenCalled()
  release()
  await commit
  expect(work).toHaveBeenCalledOnce()
})

it('hears of a sign-out in another window, and of a cleared storage', async () => {
  await runAuthCommit((context) => commitAuthCredentials(TOKEN, context))
  expect(readCredentials().userId).toBe('7')
  const heard = vi.fn<(credentials: unknown) => void>()
  const unsubscribe = subscribeCredentials(heard)

  otherWindow.localStorage.setItem('something else', '1')
  otherWindow.localStorage.setItem(RECORD, JSON.stringify(EMPTY))
  await vi.waitFor(() => expect(heard.mock.calls).toEqual([[EMPTY]]))
  otherWindow.localStorage.clear()
  await vi.waitFor(() => expect(heard.mock.calls).toEqual([[EMPTY], [EMPTY]]))
  unsubscribe()
})
