/*
 * Plays clips through a test phone whose events are sent by hand, to check who hears of a clip and
 * where it is said to stand. A test starts one or more clips, sends native playback events and
 * reads the callbacks, the calls that reached the phone and the guessed position. The phone and
 * the player are made anew for each test. The clock is faked, so a position guessed from elapsed
 * time comes out as an exact number.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installPhone, type PhoneInTest, removePhone } from '../../testing'
import type { MobilePlayOptions, MobileTtsPlayback } from '../../types'
import { createMobileAudioSession } from '../session/mobileSession'
import { createPlayback } from './ttsPlayback'

let phone: PhoneInTest
let player: MobileTtsPlayback

const clip = (options: Partial<MobilePlayOptions> = {}): MobilePlayOptions => ({
  audioDataBase64: 'UklGRg==',
  volume: 1,
  onEnded: vi.fn(),
  onFailed: vi.fn(),
  onProgress: vi.fn(),
  ...options,
})
const played = (): { playbackId: string }[] => phone.mobileAudio.callsOf('play') as { playbackId: string }[]

/**
 * Without an id the event belongs to the clip started last, so a test that means an older clip
 * must name it.
 */
function happen(state: string, positionSeconds = 0, playbackId = played().at(-1)!.playbackId): void {
  phone.mobileAudio.emit('playback', { playbackId, state, positionSeconds, durationSeconds: 10 })
}

beforeEach(() => {
  vi.useFakeTimers()
  phone = installPhone('ios')
  player = createPlayback(createMobileAudioSession(phone.mobileAudio), true)
})
afterEach(() => {
  removePhone(phone)
  vi.useRealTimers()
})

it('lets the newest of two clips sound, and only that one is heard of', async () => {
  const first = clip()
  const second = clip()
  const answer = phone.mobileAudio.hold('play')
  const firstStarted = player.play(first)
  // Lets the first clip get as far as its native call, so the second overtakes it while the phone
  // is still starting it.
  await vi.advanceTimersByTimeAsync(0)
  const secondStarted = player.play(second)
  answer()
  expect([await firstStarted, await secondStarted]).toEqual([false, true])
  const [old] = played()
  expect(phone.mobileAudio.callsOf('stopPlayback')).toEqual([{ playbackId: old?.playbackId }])
  // The late end of the overtaken clip must reach neither caller.
  happen('completed', 10, old?.playbackId)
  happen('completed', 10)
  expect(first.onEnded).not.toHaveBeenCalled()
  expect(second.onEnded).toHaveBeenCalledOnce()
  expect(player.hasPlayback()).toBe(false)
})

it('plays nothing for a caller who gave up, and refuses after its end', async () => {
  expect(await player.play(clip({ signal: AbortSignal.abort() }))).toBe(false)
  const late = new AbortController()
  const answer = phone.mobileAudio.hold('play')
  const starting = player.play(clip({ signal: late.signal }))
  await vi.advanceTimersByTimeAsync(0)
  late.abort()
  answer()
  expect(await starting).toBe(false)
  // The clip aborted beforehand never reached the phone. The one aborted during its start did, so
  // it had to be stopped there.
  expect([played().length, phone.mobileAudio.callsOf('stopPlayback').length]).toEqual([1, 1])

  await player.dispose()
  expect(await player.prepare()).toBe(false)
  await expect(player.play(clip())).rejects.toThrow('mobile_playback_closed')
})

it('names the reason of a failed clip, and has none for a cancelled one', async () => {
  const options = clip()
  await player.play(options)
  happen('failed')
  expect(options.onFailed).toHaveBeenCalledExactlyOnceWith('native_playback_failed')
  const cancelled = clip()
  await player.play(cancelled)
  happen('cancelled')
  expect([cancelled.onFailed, cancelled.onEnded].map((mock) => vi.mocked(mock!).mock.calls.length)).toEqual([
    0, 0,
  ])
})

it('guesses the position between two reports, never far and never beyond the end', async () => {
  await player.play(clip({ playbackRate: 1.5 }))
  const position = (): number | undefined => player.readPlaybackPosition()?.currentTime
  expect(player.readPlaybackPosition()?.duration).toBeNaN()
  happen('playing', 2)
  vi.advanceTimersByTime(400)
  // The 0.4 s that passed are cut to 0.25 s, and at rate 1.5 that adds 0.375 to the reported 2.
  expect(position()).toBe(2.375)
  await player.pause()
  vi.advanceTimersByTime(400)
  expect(position()).toBe(2.375)
  happen('playing', 9.9)
  vi.advanceTimersByTime(200)
  // 9.9 + 0.2 × 1.5 would be 10.2, which is held at the duration of 10.
  expect(position()).toBe(10)
  await player.stop()
  expect(player.readPlaybackPosition()).toBeNull()
})
