/*
 * Runs the player against a simulated iOS phone whose playback events are emitted by hand, and
 * counts the end callbacks over a finished, a stopped and a refused clip before the player is
 * disposed of.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createPhone } from '../../../../../local/phone'
import { createIosViewerTtsPlayer } from './iosPlayer'

it('tells of a clip’s end once, never of one that was stopped, and lets go of the phone', async () => {
  const { install, remove, rovaraDir: phone } = createPhone('ios')
  install()
  onTestFinished(remove)
  const player = createIosViewerTtsPlayer()
  const onEnded = vi.fn<() => void>()
  const play = () => player.play({ audioDataBase64: 'AA==', volume: 1, onEnded })
  const end = (state: string): void => {
    const { playbackId } = phone.callsOf('playViewerTtsAudio').at(-1) as { playbackId: string }
    phone.emit('viewerTtsPlaybackStateChanged', { playbackId, state })
  }

  expect(await play()).toBe(true)
  end('ended')
  end('ended')
  await play()
  await player.stop()
  end('ended')
  // The one call belongs to the first clip: its repeated event finds no callback left, and stop()
  // forgot the second clip's before its event came.
  expect(onEnded).toHaveBeenCalledOnce()

  phone.refuse('playViewerTtsAudio', new Error('busy'))
  expect(await play()).toBe(false)
  await player.dispose()
  expect([phone.listenerCount(), phone.callsOf('releaseViewerTtsAudioSession').length]).toEqual([0, 1])
  expect(await player.prepare()).toBe(false)
})
