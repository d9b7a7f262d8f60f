/*
 * Runs the microphone composable in an effect scope against a fake navigator, whose stream and
 * permission state each case decides. A case requests access or sends a focus event, then reads
 * whether the microphone counts as ready and what was reported. The navigator is read at each
 * call, so it must be stubbed before the composable starts, whose first check runs at once.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { sleep } from '@shared/util/time'
import { useOnboardingMicrophonePermission } from './useOnboardingMicrophonePermission'

/**
 * Without an argument mediaDevices is undefined, as in a browser that offers no microphone. The
 * permission is a real event target, so listeners can be added, and its state can be changed
 * later.
 */
function watchMicrophone(getUserMedia?: () => Promise<unknown>) {
  const permission = Object.assign(new EventTarget(), { state: 'prompt' })
  vi.stubGlobal('navigator', {
    userAgent: '',
    mediaDevices: getUserMedia && { getUserMedia },
    permissions: { query: async () => permission },
  })
  const [isActive, onError, scope] = [ref(true), vi.fn(), effectScope()]
  onTestFinished(() => {
    scope.stop()
    vi.unstubAllGlobals()
  })
  const watcher = scope.run(() => useOnboardingMicrophonePermission(() => isActive.value, onError))!
  return { ...watcher, isActive, onError, permission }
}

function streamOf(readyState: string) {
  const track = { readyState, stop: vi.fn() }
  return { track, getAudioTracks: () => [track], getTracks: () => [track] }
}

// The third row grants access but gives a track that has already ended; the last has no media
// devices. Both count as unavailable, and each problem is reported exactly once.
it.each([
  ['denied', () => Promise.reject(new DOMException('', 'NotAllowedError'))],
  ['unavailable', () => Promise.reject(new DOMException('', 'NotFoundError'))],
  ['unavailable', async () => streamOf('ended')],
  ['unavailable', undefined],
])('tells of a microphone that is %s', async (kind, getUserMedia) => {
  const { requestMicrophone, microphoneReady, onError } = watchMicrophone(getUserMedia)
  await requestMicrophone()
  expect([microphoneReady.value, onError.mock.calls.map(([told]) => told)]).toEqual([false, [kind]])
})

it('closes a stream that comes after its step, and takes no notice of it', async () => {
  const stream = streamOf('live')
  const { requestMicrophone, microphoneReady, isActive } = watchMicrophone(async () => stream)
  const request = requestMicrophone()
  // Leaving the step ends the request synchronously, before its stream arrives. The track is still
  // stopped, once, and nothing becomes ready.
  isActive.value = false
  await request
  expect([microphoneReady.value, stream.track.stop.mock.calls.length]).toEqual([false, 1])
})

it("notices an access that was given in the system's settings", async () => {
  const { microphoneReady, permission } = watchMicrophone()
  // Lets the first check finish with "prompt", so that only the focus event can bring the new
  // state. No change event is sent.
  await sleep(0)
  permission.state = 'granted'
  window.dispatchEvent(new Event('focus'))
  await sleep(0)
  expect(microphoneReady.value).toBe(true)
})
