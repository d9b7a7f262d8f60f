/*
 * Checks the order of precedence in chooseBanner with one table of states. Each row changes a few
 * fields of a base state, so that it shows which field decides.
 */
import { expect, it } from 'vitest'
import { type BannerState, chooseBanner } from './chooseBanner'

const RUNNING: BannerState = {
  taskStatus: 'running',
  isEndUnsent: false,
  isAutoReconnecting: false,
  isSignInInDoubt: false,
  staysPaused: false,
  isPauseForgotten: false,
  isAnswerLate: false,
  uplinkHealth: 'healthy',
}
/**
 * The dropped uplink is there on purpose: for a paused task chooseBanner gets as far as the status
 * check and returns null before the uplink counts.
 */
const PAUSED: BannerState = { ...RUNNING, taskStatus: 'paused', staysPaused: true, uplinkHealth: 'dropped' }
/**
 * The status is still paused, yet reconnecting is looked at first, so this gives the reconnecting
 * banner, or null once the sign-in is in doubt.
 */
const LOST: BannerState = { ...PAUSED, staysPaused: false, isAutoReconnecting: true }

it.each<[string, BannerState, ReturnType<typeof chooseBanner>]>([
  ['runs well', RUNNING, null],
  ['sends too slowly', { ...RUNNING, uplinkHealth: 'slow' }, 'transRecord.uplinkSlow'],
  ['has lost speech', { ...RUNNING, uplinkHealth: 'dropped' }, 'transRecord.uplinkDropped'],
  ['has lost its line', LOST, 'transRecord.reconnectingBanner'],
  ['may have lost its sign-in with the line', { ...LOST, isSignInInDoubt: true }, null],
  ['was paused on purpose', PAUSED, null],
  ['has paused by itself', { ...PAUSED, isPauseForgotten: true }, 'transRecord.pauseRecording'],
  [
    'has paused by itself and was ended',
    { ...PAUSED, isPauseForgotten: true, isEndUnsent: true },
    'transRecord.endNotSent',
  ],
  ['was ended before', { ...RUNNING, taskStatus: 'idle', isEndUnsent: true }, 'transRecord.endNotSent'],
  ['starts', { ...RUNNING, taskStatus: 'starting' }, null],
  [
    'waits for a service that is silent',
    { ...RUNNING, taskStatus: 'starting', isAnswerLate: true },
    'transRecord.noAnswerYet',
  ],
])('says what matters of a task that %s', (_, state, banner) => {
  expect(chooseBanner(state)).toBe(banner)
})
