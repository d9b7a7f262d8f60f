/*
 * Plays the guest's side of a call against a fixture with a host and a service, and checks what is
 * sent, what the guest is told and which voice counts as active. Each test starts from openForm,
 * which leaves the guest at the form; enter takes the guest into the call. Answers are put in by
 * hand, so a test decides whether the service replies, with which request number, or not at all.
 */
import { expect, it, vi } from 'vitest'
import { t } from '@/locales'
import { voiceCloneApi } from '@/realtime/speech'
import { createCallFixture, pass, signInAs } from '../../testing/callFixture'
import { useGuestVoice } from './useGuestVoice'

/** A guest at the form, and the way into the call. */
async function openForm({ isSignedIn }: { isSignedIn: boolean }) {
  const fixture = createCallFixture()
  const { host, service } = fixture
  vi.spyOn(voiceCloneApi, 'status').mockResolvedValue({ provider: 'fish', hasClone: true })
  if (!isSignedIn) signInAs(null)
  void host.createCall()
  await pass(200)
  const guest = fixture.openTab()
  const voice = fixture.scope.run(() => useGuestVoice(guest))!
  await pass(100)
  return {
    ...fixture,
    guest,
    voice,
    async enter() {
      await fixture.join(guest)
      await pass(2000)
      void host.answer()
      await pass(300)
    },
    // Reads the guest's connection as it is at the time of the call, so after a reconnection the
    // list no longer holds what was sent before.
    sent: (action: string) =>
      service.call().guest!.texts.flatMap((one) => (one.action === action ? [one.data] : [])),
    async answer(action: string, data: object) {
      service.tell(service.call().guest, action, data)
      await pass(50)
    },
  }
}

// Request 1 carries 'bo' on going live. 'cy' and then 'di' are picked while it is out, so only
// 'di' is kept and becomes request 2; number 9 matches nothing. Request 2 gets no answer within
// 8000 ms, so 'bo' stays and the guest is warned. Request 3 shows that the selection still works
// after that.
it('changes a stock voice only on the word of the service, one request at a time', async () => {
  const { guest, voice, enter, sent, answer, toasts } = await openForm({ isSignedIn: false })
  guest.voiceKey.value = 'bo'
  await enter()
  voice.settings.value.select('me', 'cy')
  voice.settings.value.select('me', 'di')
  await answer('call_guest_voice_result', { requestId: 9, applied: true })
  expect(sent('tts_config')).toMatchObject([{ requestId: 1, voiceId: 'bo-id', langPair: 'zh-en' }])
  await answer('call_guest_voice_result', { requestId: 1, applied: true })
  expect(sent('tts_config')[1]).toMatchObject({ requestId: 2, voiceId: 'di-id' })
  await pass(8000)
  expect([voice.settings.value.me.current, toasts.at(-1)]).toEqual(['bo', t('callLink.errorGeneric')])
  voice.settings.value.select('me', 'cy')
  await answer('call_guest_voice_result', { requestId: 3, applied: true })
  expect(voice.settings.value.me.current).toBe('cy')
})

// Each row gives the state, the request it answers, whether the voice ends up on, and the values
// of enabled that were sent. The last two rows bring no valid answer: 'preparing' is not final and
// request 0 was never made. After 10 seconds the request is given up, which adds the false.
it.each([
  ['ready', 1, true, [true]],
  ['unavailable', 1, false, [true]],
  ['preparing', 1, false, [true, false]],
  ['ready', 0, false, [true, false]],
])(
  "takes %s for request %i as the answer about the account's clone",
  async (state, requestId, isOn, asked) => {
    const { voice, enter, sent, answer, toasts } = await openForm({ isSignedIn: true })
    await voice.account.toggle()
    await enter()
    expect(voice.clone.value).toMatchObject({ active: false, busy: true })
    await answer('call_account_clone_state', { state, requestId })
    await pass(10_000)
    expect(voice.clone.value).toMatchObject({ active: isOn, busy: false })
    expect(sent('call_account_clone')).toMatchObject(asked.map((enabled) => ({ enabled })))
    expect(toasts.includes(t('callLink.guestCloneUnavailable'))).toBe(!isOn)
  },
)

it('mutes the call while the guest reads aloud for a clone', async () => {
  const { guest, voice, enter } = await openForm({ isSignedIn: true })
  await enter()
  // Replaced only after entering, since openForm reports an existing clone; without one, toggle
  // opens the flow.
  vi.mocked(voiceCloneApi.status).mockResolvedValue({ provider: 'fish', hasClone: false })
  await voice.account.toggle()
  await pass(0)
  expect([voice.account.showFlow.value, guest.runtime.micMuted]).toEqual([true, true])
  voice.account.showFlow.value = false
  await pass(0)
  expect(guest.runtime.micMuted).toBe(false)
})

it("does not delete a clone with a credential that is another account's", async () => {
  const { voice, toasts } = await openForm({ isSignedIn: true })
  const reset = vi.spyOn(voiceCloneApi, 'reset')
  void voice.account.reset()
  await pass(100)
  expect([reset.mock.calls, toasts.at(-1)]).toEqual([[], t('callLink.errorGeneric')])
})

it('sends the consent to an instant clone once live, and a withdrawal that was made without a connection', async () => {
  const { voice, service, enter, sent, answer, toasts } = await openForm({ isSignedIn: false })
  voice.clone.value.toggle()
  expect([voice.instant.showConsent.value, voice.clone.value.active]).toEqual([true, false])
  voice.instant.accept()
  await enter()
  expect([sent('call_clone_consent'), voice.clone.value.collecting]).toEqual([[{ enabled: true }], true])
  await answer('call_clone_state', { state: 'ready' })
  expect([toasts.at(-1), voice.clone.value.collecting]).toEqual([t('callLink.instantCloneReadyToast'), false])
  // The withdrawal cannot be sent while the line is cut, so it stays owed and goes out when the
  // call is live again. The earlier consent is not repeated.
  service.cut('guest')
  voice.clone.value.toggle()
  await pass(2000)
  expect(sent('call_clone_consent')).toEqual([{ enabled: false }])
})

it('tells of an instant clone that fails for the second time, too', async () => {
  const { voice, enter, answer } = await openForm({ isSignedIn: false })
  await enter()
  // The second 'failed' counts as a change only because accept clears the state in between.
  // Otherwise the voice would stay active and the second round would not pass.
  for (let attempt = 1; attempt <= 2; attempt += 1) {
    voice.instant.accept()
    await answer('call_clone_state', { state: 'failed' })
    expect(voice.clone.value.active).toBe(false)
  }
})
