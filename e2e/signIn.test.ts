/*
 * Drives the sign-in dialog in a browser against the local service. One stage serves the whole
 * file; before each test the service's world is reset, and a new visitor loads the client, presses
 * Sign Up/In and confirms, so a test starts with the dialog in front of it. The tests then go
 * through keyboard entry, errors at the fields, referral codes, input methods and an account at
 * its device limit. The last of these prepares its own setting and earlier session, which must
 * happen after the reset.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { expectAccessible } from './support/accessibility'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { loseAnswer } from './support/tasks'

/**
 * Sent with the earlier sign-in of the device limit test; the message about the logged-out device
 * then has to read "Firefox on Windows".
 */
const FIREFOX = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64; rv:145.0) Gecko/20100101 Firefox/145.0'

let stage: Stage
let visitor: Visitor
beforeAll(async () => {
  stage = await openStage()
})
// If openStage failed, stage is still undefined, and the optional call keeps this hook from adding
// a second error.
afterAll(() => stage?.close())
beforeEach(async () => {
  stage.service.world.reset()
  visitor = await openVisitor(stage)
  await visitor.page.goto(stage.client.url)
  await visitor.page.getByRole('button', { name: 'Sign Up/In' }).click()
  await visitor.page.getByRole('button', { name: 'Confirm' }).click()
})
afterEach(() => visitor.close())

it('asks for the code on Enter, and tells a wrong one at its field', async () => {
  const { page } = visitor
  const dialog = page.getByRole('dialog', { name: 'Welcome to Vavuze ZI' })
  await dialog.getByRole('checkbox').check()
  await dialog.getByRole('textbox', { name: 'Email' }).fill('ada@example.com')
  await page.keyboard.press('Enter')
  await page.getByText('Verification code sent').waitFor()
  expect(await dialog.getByRole('alert').count()).toBe(0)

  // Nothing is clicked first, so the digits land only if the focus went to the code field by
  // itself. The newline is typed as Enter and submits.
  await page.keyboard.type('123456\n')
  await dialog.getByRole('alert').getByText('The verification code is wrong').waitFor()
  await expectAccessible(page)
  // The wrong code is not cleared here. Typing has to replace it, or 123456 would stay in front of
  // the right code and the sign-in below would fail.
  await page.keyboard.type(LOCAL_SIGN_IN_CODE)
  expect(await dialog.getByRole('alert').count()).toBe(0)
  await page.keyboard.press('Enter')
  await dialog.waitFor({ state: 'detached' })
})

it('finds no fault with fields on the way, and takes a click on the terms that leaves a wrong one', async () => {
  const { page } = visitor
  const email = page.getByRole('textbox', { name: 'Email' })
  await email.focus()
  // Moves the focus out of the empty email field and on through the next controls. Leaving a field
  // empty on the way must not count as a mistake.
  for (let control = 0; control < 3; control += 1) await page.keyboard.press('Tab')
  expect(await page.getByRole('alert').count()).toBe(0)
  await email.fill('ada@')
  // The button stays down for 100 ms, so the email field loses the focus and may show its error
  // before the release. If that error moved the checkbox from under the pointer, the click would
  // be lost.
  await page.getByRole('checkbox').click({ delay: 100 })
  await page.getByRole('alert').getByText('Please enter a valid email').waitFor()
  expect(await page.getByRole('checkbox').isChecked()).toBe(true)
})

it('takes a referral code that was copied with spaces, and tells what it brought', async () => {
  const { page } = visitor
  await page.getByRole('button', { name: /referral code/i }).click()
  const field = page.getByRole('textbox', { name: /referral code/i })
  await field.click()
  // Arrives as one input without key presses, much like a paste. Spaces at the ends and in the
  // middle go and letters become capitals, so the field holds ABCD2345.
  await page.keyboard.insertText('  abcd 2345 ')
  expect(await field.inputValue()).toBe('ABCD2345')
  await page.keyboard.press('Enter')
  await page.getByText('Valid: 30 free minutes').waitFor()
  await page.getByRole('textbox', { name: 'Email' }).fill('grace@example.com')
  await page.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await page.getByRole('checkbox').check()
  // Without exact, a name matches as a part and in either case, so another button with "login" in
  // its name could match too.
  await page.getByRole('button', { name: 'Login', exact: true }).click()
  await page.getByText('You received 30 free minutes').waitFor()
})

/** What a Chinese or Japanese input method does: it shows its text letter by letter, and then enters it. */
async function openInputMethod(page: Page) {
  // Playwright has no call of its own for composing text, so this speaks the DevTools protocol,
  // which ties the test to Chromium.
  const method = await page.context().newCDPSession(page)
  return {
    async compose(text: string): Promise<void> {
      // Sends a growing beginning of the text with the caret at its end: "abcd2345" takes eight
      // steps, "a", "ab", "abc" and so on. The text stays provisional until enter is called.
      for (let end = 1; end <= text.length; end += 1) {
        const shown = { text: text.slice(0, end), selectionStart: end, selectionEnd: end }
        await method.send('Input.imeSetComposition', shown)
      }
    },
    enter: (text: string) => method.send('Input.insertText', { text }),
  }
}

it('takes codes from an input method, however long it takes', async () => {
  const { page } = visitor
  const inputMethod = await openInputMethod(page)
  await page.getByRole('textbox', { name: 'Email' }).fill('ada@example.com')
  await page.getByRole('button', { name: 'Get code' }).click()
  await page.getByText('Verification code sent').waitFor()
  const code = page.getByRole('textbox', { name: 'Verification code' })
  await code.click()
  await inputMethod.compose('１２３４５６')
  // The label changes as the countdown runs, so waiting for a new label proves that the dialog was
  // updated in the middle of the composition. The full-width digits must survive that update;
  // rewriting the field now would disturb the input method.
  const countdown = page.getByRole('button', { name: /^Resend/ })
  const before = await countdown.innerText()
  await expect.poll(() => countdown.innerText()).not.toBe(before)
  expect(await code.inputValue()).toBe('１２３４５６')
  // Only the entered text is converted, from full-width digits to the plain 123456.
  await inputMethod.enter('１２３４５６')
  expect(await code.inputValue()).toBe('123456')

  await page.getByRole('button', { name: /referral code/i }).click()
  const referral = page.getByRole('textbox', { name: /referral code/i })
  await referral.click()
  await inputMethod.compose('abcd2345')
  await inputMethod.enter('abcd2345')
  expect(await referral.inputValue()).toBe('ABCD2345')
})

// The first value completes the test's title; the second says whether the answer to the sign-out
// request gets lost.
it.each([
  ['by itself', false],
  ['when asked, if only the answer was lost', true],
])('signs another device out where the account is at its limit, and goes on %s', async (_, losesAnswer) => {
  const { page } = visitor
  // This device's clock is ahead.
  await page.clock.setSystemTime(Date.now() + 3_600_000)
  // With room for one device, the sign-in sent below fills the account, and the visitor's own
  // sign-in then meets the limit.
  stage.service.world.settings.maxDevices = 1
  // Comes from the test process and not from the visitor's browser, so it counts as another
  // device.
  await fetch(`${stage.service.url}/api/user/loginWithVerifyCode`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'user-agent': FIREFOX },
    body: JSON.stringify({ type: 'email', target: 'joan@example.com', code: LOCAL_SIGN_IN_CODE }),
  })
  await page.getByRole('textbox', { name: 'Email' }).fill('joan@example.com')
  await page.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Login', exact: true }).click()

  const limit = page.getByRole('dialog', { name: 'Device limit reached' })
  await limit.getByRole('radio').check()
  await expectAccessible(page)
  // The dot at the end asks for at least one character after the slash, so a request for one
  // session matches and one for the bare list does not.
  const signOut = (url: URL): boolean => /login-management\/sessions\/./.test(url.pathname)
  // Applies to one request only; whatever the client sends after it gets its answer.
  if (losesAnswer) await page.route(signOut, loseAnswer, { times: 1 })
  await limit.getByRole('button', { name: 'Log out & continue' }).click()
  // The other device is already out, though the client never heard so. The dialog has to discover
  // the free slot and offer to continue, without showing an error.
  if (losesAnswer) {
    await limit.getByText('A device slot is now free').waitFor()
    expect(await limit.getByRole('alert').count()).toBe(0)
    await expectAccessible(page, 'the free slot')
    await limit.getByRole('button', { name: 'Continue' }).click()
  }
  await page.getByText('Logged out Firefox on Windows').waitFor()
  await page.getByRole('button', { name: 'Profile' }).waitFor()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})
