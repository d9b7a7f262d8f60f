import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, reactive, watch } from 'vue'
import { phoneAudioPort } from '@/audio'
import { connectPort } from '@/core/port'
import { loadLocale } from '@/locales'
import { ttsApi, voiceCloneApi, type VoiceCloneStatus } from '@/realtime/speech'
import { showPlainToast } from '../controls/plainToast'
import { encodePcm16Wav } from './sampleWav'
import { type CloneFlow, useCloneFlow } from './useCloneFlow'

/**
 * Reactive and shared by the tests, which change the id to act as another person signing in. The
 * id is not set back, so only a change of it matters, not its value.
 */
const auth = reactive({ user: { id: 1 } })
const task = { markVoiceCloneReadyLocally: vi.fn<() => void>(), refreshVoiceCloneStatus: async () => null }
vi.mock('../controls/plainToast')
// The mock is hoisted above the declaration of `auth`, which works because `auth` is read only
// when the store function is called.
vi.mock('@/core/account', async (original) => ({ ...(await original()), useAuthStore: () => auth }))
vi.mock('@/realtime/task', async (original) => ({ ...(await original()), useTransRecordStore: () => task }))
vi.mock('@/audio', async (original) => ({
  ...(await original()),
  useAudioStreamStore: () => ({ getAudioState: {} }),
}))

let scope: EffectScope
let flow: CloneFlow
let upload: { resolve(status: VoiceCloneStatus): void; reject(error: unknown): void }

beforeEach(async () => {
  setActivePinia(createPinia())
  await loadLocale('en-US')
  vi.resetAllMocks()
  vi.useFakeTimers()
  // The promise stays open until a test calls `upload.resolve` or `upload.reject`.
  vi.spyOn(voiceCloneApi, 'create').mockReturnValue(
    new Promise((resolve, reject) => (upload = { resolve, reject })),
  )
  // A preview that does not settle keeps its own notices out of the tests about uploading.
  vi.spyOn(ttsApi, 'synthesize').mockReturnValue(new Promise(() => {}))
  // The flow registers cleanup with its scope, so it has to be created inside one; stopping the
  // scope in `afterEach` runs that cleanup.
  scope = effectScope()
  flow = scope.run(useCloneFlow)!
  // Already in the target format, so no audio decoding is needed. The 10,000 ms below are exactly
  // the minimum that may be submitted.
  flow.recorder.recordedBlob.value = encodePcm16Wav(new Int16Array(8), 24_000)
  flow.recorder.durationMs.value = 10_000
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Not awaited, since submitting finishes only after the upload is settled. Advancing by zero lets
 * the flow run on to the point where it waits.
 */
async function submit(): Promise<void> {
  void flow.submitSample()
  await vi.advanceTimersByTimeAsync(0)
}
const toasts = () => vi.mocked(showPlainToast).mock.calls.map(([message]) => message)

it('uploads once, and shows the learning long enough to be read', async () => {
  await submit()
  // The first upload is still open, so this press must be ignored.
  await submit()
  upload.resolve({ hasClone: true })
  // The answer came at once, yet 100 ms of the 3,000 ms minimum remain.
  await vi.advanceTimersByTimeAsync(2900)
  expect(flow.step.value).toBe('learning')
  await vi.advanceTimersByTimeAsync(100)
  expect(flow.step.value).toBe('ready')
  expect(voiceCloneApi.create).toHaveBeenCalledOnce()
})

it.each([
  [
    'a refusal',
    () => upload.reject(Object.assign(new Error('x'), { businessCode: 2012 })),
    /^No valid voice/,
  ],
  ['an answer without a clone', () => upload.resolve({ hasClone: false }), /^Voice cloning failed/],
])('keeps the sample for another try after %s', async (_name, answer, notice) => {
  await submit()
  answer()
  await vi.advanceTimersByTimeAsync(3000)
  // Being able to submit again shows that the upload flag was cleared and the sample's duration
  // kept.
  expect([flow.step.value, flow.canSubmit.value]).toEqual(['record', true])
  expect(toasts()).toEqual([expect.stringMatching(notice)])
})

// The last column counts how often the clone is marked as ready. Leaving the dialog does not undo
// a clone made for the same account, so that is still one; after a change of account it must be
// zero.
it.each([
  ['the learning was discarded', () => flow.returnToRecording(), 'record', 1],
  ['the dialog was closed', () => flow.reset(), 'intro', 1],
  ['somebody else signed in', () => auth.user.id++, 'learning', 0],
])('stays where it is when the clone arrives after %s', async (_name, meanwhile, step, marks) => {
  await submit()
  meanwhile()
  upload.resolve({ hasClone: true })
  await vi.advanceTimersByTimeAsync(3000)
  expect(flow.step.value).toBe(step)
  expect(task.markVoiceCloneReadyLocally).toHaveBeenCalledTimes(marks)
  expect(ttsApi.synthesize).not.toHaveBeenCalled()
})

it("does not upload one person's voice to the account of the next", async () => {
  // The callback fires as the step turns to learning, but the id changes one microtask later. By
  // then the flow has noted the old account and is waiting for the sample to be normalized.
  watch(flow.step, () => queueMicrotask(() => auth.user.id++), { flush: 'sync' })
  await submit()
  expect(voiceCloneApi.create).not.toHaveBeenCalled()
})

it.each([
  ['the browser', 'Permission denied', /address bar/],
  ['the system', 'Permission denied by system', /system settings/],
])('says where to allow a microphone that %s refuses', async (_who, message, where) => {
  vi.stubGlobal('MediaRecorder', vi.fn())
  vi.stubGlobal('navigator', { userAgent: '', mediaDevices: { getUserMedia() {} } })
  // Both cases reject with the same exception name, so only the message tells a refusal by the
  // browser from one by the system.
  connectPort(phoneAudioPort, {
    openMicrophoneWithInputRoute: () => Promise.reject(new DOMException(message, 'NotAllowedError')),
  })
  await flow.startRecording()
  expect(toasts()).toEqual([expect.stringMatching(where)])
})

it('tells of a failed preview only while somebody waits for it', async () => {
  vi.mocked(ttsApi.synthesize).mockRejectedValue(new Error('down'))
  // The return happens while the synthesis is still pending, so its failure comes when nobody
  // waits for it.
  await Promise.all([flow.preview.synthesizeClonePreview(), flow.returnToRecording()])
  expect(toasts()).toEqual([])
  // An answer without audio counts as a failure too, and here the user has pressed play.
  vi.mocked(ttsApi.synthesize).mockResolvedValue({})
  await flow.preview.pressPlay()
  expect(toasts()).toEqual([expect.stringMatching(/^Failed to generate/)])
  expect(flow.preview.isLoading.value).toBe(false)
})
