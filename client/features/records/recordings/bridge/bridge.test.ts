/*
 * Checks the storage bridge against fake desktop and phone shells whose capabilities, answers and
 * failures each test controls. The bridge is asked for again at almost every step, so the phone
 * tests also rely on listeners, pending begins and busy releases being shared by all bridges of
 * one plugin. Held plugin calls stay open until the test lets them go or the time limit passes.
 */
import { describe, expect, it, vi } from 'vitest'
import type { PlayRequest } from '@shared/phoneRecordings'
import { ADA, enterDesktop, enterPhone, nativeError, recordingRow, settle } from '../testing/shells'
import { recordingStorageBridge } from './bridge'
import { canReviewRecordingDelete } from '@shared/recordingStorage'

/**
 * Requests differ only in their token, which is how the tests tell one play from another.
 */
const request = (token: string): PlayRequest => ({
  scope: ADA,
  id: 'a',
  token,
  position: 0,
  rate: 1,
  previousToken: null,
  paused: false,
})
const player = () => recordingStorageBridge()!.nativePlayback!

it('offers only what the shell has', () => {
  const { capabilities, storage } = enterDesktop()
  capabilities.desktop_recording_reviewed_delete = false
  expect(recordingStorageBridge()).toMatchObject({ deleteReviewed: undefined, delete: storage.delete })
  // A required capability takes the whole bridge away, whereas the optional one above removed just
  // its own method.
  capabilities.desktop_recording_folder = false
  expect(recordingStorageBridge()).toBeNull()
  capabilities.desktop_recording_folder = true
  // The capabilities are all there again, but one missing function is enough for null.
  Reflect.deleteProperty(storage, 'peaks')
  expect(recordingStorageBridge()).toBeNull()
})

// Each row changes at most one field of a recording that may be deleted, so a false result comes
// from that field alone.
it.each([
  [{}, true],
  [{ state: 'interrupted' }, true],
  [{ state: 'recording' }, false],
  [{ taskEndedAt: undefined }, false],
  [{ taskEndedAt: Infinity }, false],
  [{ deleting: true }, false],
  [{ bytes: -2 }, false],
] as const)('lets a recording with %o be deleted after review: %s', (fields, expected) => {
  expect(canReviewRecordingDelete(recordingRow(1, fields))).toBe(expected)
})

describe('on a phone', () => {
  it('has no recordings without the plugin', () => {
    enterPhone()
    delete window.Capacitor!.Plugins!.RecordingStorage
    expect(recordingStorageBridge()).toBeNull()
  })

  it.each([true, false])('sends only the last of two plays (operations: %s)', async (operations) => {
    const { plugin } = enterPhone({ operations })
    // Both plays start before either is awaited. The first is overtaken and never reaches the
    // plugin, so pausing it sends nothing either.
    await Promise.all([player().play(request('first')), player().play(request('second'))])
    await player().control('first', 'pause')
    expect(plugin.callsOf('play')).toMatchObject([{ token: 'second' }])
    expect(plugin.callsOf('controlPlayback')).toEqual([])
  })

  it('withdraws a begin that still waits for its listener', async () => {
    const { plugin } = enterPhone()
    // Keeps the registration open until `register()` is called, which leaves the begin waiting.
    const register = plugin.hold('addListener')
    recordingStorageBridge()!.onStopped(() => {})
    const begun = recordingStorageBridge()!.begin(ADA, 1, { operationId: 'one' })
    // Finishing by operation id takes the id out of the pending set. The begin sees that once the
    // listener is there and returns null without asking the plugin.
    await recordingStorageBridge()!.finish('one')
    register()
    expect(await begun).toBeNull()
    expect(plugin.rowsOf(ADA)).toEqual([])
  })

  it('repeats a finish after a time-out, but not after a refusal', async () => {
    const { plugin } = enterPhone()
    plugin.refuse('finish', nativeError('recording:io'))
    await expect(recordingStorageBridge()!.finish('one')).rejects.toThrow('recording:io')
    const answer = plugin.hold('finish')
    const finished = recordingStorageBridge()!.finish('two')
    // Exactly the first limit of a finish. The call for 'two' is then sent again, while the
    // refusal of 'one' was an answer and is not repeated.
    await vi.advanceTimersByTimeAsync(3500)
    answer()
    await finished
    expect(plugin.callsOf('finish')).toEqual([{ handle: 'one' }, { handle: 'two' }, { handle: 'two' }])
  })

  it('believes the state when the answer to a busy call is lost', async () => {
    const { plugin } = enterPhone()
    plugin.hold('setPlaybackBusy')
    const told = player().setBusy('translation', true)
    const [{ operation }] = plugin.callsOf('setPlaybackBusy') as [{ operation: string }]
    // The operation id is made inside `setBusy`, so it is taken from the recorded call. Finding it
    // in the state proves that the plugin had heard.
    plugin.playback.busyOperations = { translation: operation }
    await vi.advanceTimersByTimeAsync(3500)
    await expect(told).resolves.toBeUndefined()
  })

  it('repeats a release that failed before it plays', async () => {
    const { plugin } = enterPhone()
    await player().setBusy('translation', true)
    plugin.refuse('setPlaybackBusy', nativeError('recording:io'))
    await expect(player().setBusy('translation', false)).rejects.toThrow('recording:io')
    // The failed release is still remembered, and playing confirms it first. Otherwise the plugin
    // would still count the translation as busy.
    await player().play(request('token'))
    expect(plugin.playback.phase).toBe('playing')
  })

  it('removes a listener that was given up before it was registered', async () => {
    const { plugin } = enterPhone()
    // Unsubscribes before the registration has resolved, so the removal has to wait for the
    // handle.
    recordingStorageBridge()!.onStopped(() => {})()
    await settle()
    expect(plugin.listenerCount()).toBe(0)
  })
})
