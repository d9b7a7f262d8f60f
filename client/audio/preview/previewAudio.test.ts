/*
 * Runs NativePreviewAudio against a stubbed fetch and a fake playback that write their calls into
 * one shared list of steps. The first test compares that whole list, so it checks the order of
 * downloads and playback calls as well as their number. The second lets a sample fail or be
 * overtaken while it loads, and checks the error and that nothing was played.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { MobileAudioPluginSession } from '../phone/types'
import { NativePreviewAudio } from './previewAudio'

afterEach(() => vi.unstubAllGlobals())

function create(status = 200) {
  const steps: string[] = []
  let isStarted = false
  vi.stubGlobal('fetch', async (url: string) => {
    steps.push(`fetch ${url}`)
    // The body is the address itself, so the step "play a" proves that the bytes fetched from a
    // were the ones handed to the playback.
    return new Response(url, { status })
  })
  // The default is read at call time: pause and resume leave isStarted as it was, while play sets
  // it and stop clears it.
  const step = async (name: string, starts = isStarted): Promise<boolean> => {
    steps.push(name)
    isStarted = starts
    return true
  }
  const session: Pick<MobileAudioPluginSession, 'inspectAudio'> = {
    inspectAudio: async () => ({ durationSeconds: 2 }),
  }
  const audio = new NativePreviewAudio(
    'a',
    { session: async () => session as MobileAudioPluginSession },
    {
      play: ({ audioDataBase64 }) => step(`play ${atob(audioDataBase64)}`, true),
      pause: async () => void step('pause'),
      resume: () => step('resume'),
      stop: async () => void step('stop', false),
      hasPlayback: () => isStarted,
    },
  )
  return { audio, steps }
}

it('downloads a sample once, resumes and restarts it, and never resumes it in place of another', async () => {
  const { audio, steps } = create()
  audio.load()
  await audio.play()
  audio.pause()
  await audio.play()
  // Stops the playback but keeps the loaded sample, so the next play starts anew without a second
  // fetch.
  audio.currentTime = 0
  await audio.play()
  // The playback of a still exists here; play must notice the other source and not resume it.
  audio.src = 'b'
  await audio.play()
  expect(steps).toEqual(['fetch a', 'play a', 'pause', 'resume', 'stop', 'play a', 'fetch b', 'play b'])
})

it.each<[string, number, (audio: NativePreviewAudio) => unknown, string]>([
  ['missing', 404, () => undefined, 'preview_download_failed'],
  ['paused meanwhile', 200, (audio) => audio.pause(), 'preview_cancelled'],
  ['replaced meanwhile', 200, (audio) => (audio.src = 'b'), 'preview_cancelled'],
])('a sample that is %s stays silent', async (_what, status, act, failure) => {
  const { audio, steps } = create(status)
  const playing = audio.play()
  // By now play has run up to its first wait, so the request for a is under way when the sample is
  // paused or replaced.
  act(audio)
  await expect(playing).rejects.toThrow(failure)
  expect(steps).not.toContain('play a')
})
