/*
 * Checks the sign-in code step at three levels: the plain rules for addresses and codes, the code
 * input mounted alone, and the whole form around it. The mounted tests build a real Vue app in a
 * detached element, change reactive state from outside and read the button after nextTick, because
 * Vue applies its DOM changes later. They share the app variable, which the hook after a test
 * unmounts along with restoring real timers.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { type App, createApp, h, nextTick, reactive, ref } from 'vue'
import { accountPort, UserApi } from '@/core/account'
import { connectPort } from '@/core/port'
import { cleanCode, findFault } from './verifyCode'
import VerifyCodeForm from './VerifyCodeForm.vue'
import VerifyCodeInput from './VerifyCodeInput.vue'

it('accepts mainland mobile numbers and addresses that can be mailed to', () => {
  const phone = (value: string) => findFault('phone', value)
  expect(['13812345678', '19912345678'].map(phone)).toEqual([null, null])
  expect(phone('')).toBe('validation.phoneRequired')
  // The second digit must be 3 to 9, eleven digits are needed, and a country prefix isn't
  // stripped.
  for (const wrong of ['12812345678', '1381234567', '+8613812345678']) {
    expect(phone(wrong)).toBe('validation.phoneFormat')
  }
  expect(findFault('email', 'ada@example.org')).toBeNull()
  // In turn: no @, no dot after it, a space, and an empty label before the dot.
  for (const wrong of ['ada', 'ada@example', 'a da@example.org', 'ada@.org']) {
    expect(findFault('email', wrong)).toBe('validation.emailFormat')
  }
})

let app: App | undefined
afterEach(() => {
  app?.unmount()
  vi.useRealTimers()
})

it('takes six digits however they come, and sends a code at most once a minute', async () => {
  vi.useFakeTimers()
  const state = reactive({ value: '' })
  const field = ref<InstanceType<typeof VerifyCodeInput> | null>(null)
  const sendCode = vi.fn<() => void>()
  app = createApp(() =>
    h(VerifyCodeInput, {
      ref: field,
      value: state.value,
      onSendCode: sendCode,
      'onUpdate:value': (digits: string) => (state.value = digits),
    }),
  )
  const host = document.createElement('div')
  app.mount(host)
  const input = host.querySelector('input')!
  const button = host.querySelector('button')!

  const paste = async (text: string): Promise<string> => {
    const event = Object.assign(new Event('paste', { cancelable: true }), {
      clipboardData: { getData: () => text },
    })
    input.dispatchEvent(event)
    await nextTick()
    return state.value
  }
  // Eight digits remain, 12345678, and the cut to six leaves 123456.
  expect(await paste('12-34 56 78')).toBe('123456')
  expect(await paste('no digits')).toBe('123456')
  expect(input.value).toBe('123456')
  expect(cleanCode('code 4711 x 0815')).toBe('471108')

  // dispatchEvent returns false when a listener cancelled the event, so false means that the input
  // was refused.
  const typed = (data: string, inputType: string): boolean =>
    input.dispatchEvent(Object.assign(new Event('beforeinput', { cancelable: true }), { data, inputType }))
  expect(typed('a', 'insertText')).toBe(false)
  expect(typed('1', 'insertText')).toBe(true)
  expect(typed('code 123456', 'insertReplacementText')).toBe(true)

  button.click()
  field.value?.startCooldown()
  await nextTick()
  expect([button.disabled, button.textContent?.trim()]).toEqual([true, 'Resend 60s'])
  vi.advanceTimersByTime(60_000)
  await nextTick()
  expect([button.disabled, button.textContent?.trim()]).toEqual([false, 'Get code'])
  expect(sendCode).toHaveBeenCalledOnce()
})

it('counts down only for the kind of address that the code went to', async () => {
  const state = reactive<{ type: 'phone' | 'email' }>({ type: 'phone' })
  const form = { phone: '13812345678', email: 'ada@example.org', code: '' }
  // Set inside the Promise executor, which runs at once, so the test can hold the answer back
  // until after the switch.
  let answer!: () => void
  vi.spyOn(UserApi, 'sendVerifyCode').mockReturnValue(new Promise((resolve) => (answer = () => resolve({}))))
  app = createApp(() => h(VerifyCodeForm, { ...state, form }))
  const host = document.createElement('div')
  app.mount(host)
  const button = () => host.querySelector('button')!
  const toast = vi.fn<() => void>()
  connectPort(accountPort, { toast })

  button().click()
  await nextTick()
  expect(button().disabled).toBe(true)
  state.type = 'email'
  await nextTick()
  expect(button().disabled).toBe(false)
  // The code went to the phone number, so its late answer must leave the email button usable; the
  // toast tells when that answer has been handled.
  answer()
  await vi.waitFor(() => expect(toast).toHaveBeenCalled())
  await nextTick()
  expect(button().disabled).toBe(false)
})
