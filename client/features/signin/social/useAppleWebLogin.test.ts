/*
 * Exercises useAppleWebLogin against a stubbed window.AppleID. The stub's init keeps the state
 * that was drawn for the press, and the tests then dispatch Apple's document events themselves to
 * play the outcome. Buttons are built inside an effect scope that is stopped after each test, so
 * that their disposal runs before the stub is removed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useAppleWebLogin } from './useAppleWebLogin'

let scope: EffectScope
let state = ''
const signIn = vi.fn<() => Promise<unknown>>()

beforeEach(() => {
  scope = effectScope()
  signIn.mockReset().mockResolvedValue(undefined)
  window.AppleID = { auth: { init: (settings) => void (state = settings.state), signIn } }
})
afterEach(() => {
  scope.stop()
  delete window.AppleID
})

function button() {
  const tokens: string[] = []
  const failures: string[] = []
  const press = scope.run(() =>
    useAppleWebLogin({
      onToken: async (token) => void tokens.push(token),
      onFailure: (text) => void failures.push(text),
    }),
  )!
  return { tokens, failures, press }
}

const succeed = (authorization: object): boolean =>
  document.dispatchEvent(new CustomEvent('AppleIDSignInOnSuccess', { detail: { authorization } }))

it('hands an outcome to the button that was pressed, and to it once', async () => {
  const [pressed, other] = [button(), button()]
  await pressed.press()
  succeed({ id_token: 'ada', state })
  // The first success has already taken the awaited state, so this one finds null and is dropped.
  succeed({ id_token: 'ada again', state })
  await Promise.resolve()
  expect([pressed.tokens, other.tokens]).toEqual([['ada'], []])
})

it('refuses an answer to a question that it did not ask', async () => {
  const { press, tokens, failures } = button()
  await press()
  succeed({ id_token: 'mallory', state: 'made up' })
  await vi.waitFor(() => expect(failures).toEqual(['Something went wrong. Please try again']))
  expect(tokens).toEqual([])
})

it('tells why a window failed although its own call fails at the same moment', async () => {
  const { press, failures } = button()
  signIn.mockRejectedValue({ error: 'popup_closed_by_user' })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await press()
  // The call has rejected by now, but its state is given up only in a timer. The event therefore
  // still finds a sign-in waiting and can name the reason.
  document.dispatchEvent(
    new CustomEvent('AppleIDSignInOnFailure', { detail: { error: 'popup_closed_by_user' } }),
  )
  expect(failures).toEqual(['Sign-in was cancelled'])
})
