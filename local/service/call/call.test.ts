/*
 * Drives a Call with fake connections and a fake clock, to check when it ends, who holds the
 * guest's seat and what is recorded. Line losses are played by emitting a close code on the fake
 * socket. The last test also runs the relay, from connectCall through hear to the stored
 * paragraphs.
 */
import { EventEmitter } from 'node:events'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Connection } from '../live/connection'
import { findMeeting } from '../records/meetings'
import { paragraphsOf } from '../records/record'
import { speakersOf } from '../speakers'
import { World } from '../world'
import { Call } from './call'
import { connectCall, hear } from './relay'

/**
 * Has just what a call uses of a connection: the close event, and the two methods whose calls are
 * counted.
 */
const connect = () => ({ socket: new EventEmitter(), close: vi.fn(), postUnchecked: vi.fn() })

it.each([
  ['ends when its host has closed the page', 1001, false, 'ended'],
  ['goes on when its host has lost the line', 1006, false, 'active'],
  ['goes on when its host has come back', 1001, true, 'active'],
])('%s', (_name, code, comesBack, status) => {
  // Must come before the call is made, since a Call reads the clock as it is created.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const call = new Call({ userId: '1', workspace: null }, 'global', 'en', 'de')
  const [host, guest] = [connect(), connect()]
  call.attach(call.host, host as unknown as Connection)
  call.attach(call.guest, guest as unknown as Connection)
  call.status = 'active'
  host.socket.emit('close', code)
  if (comesBack) call.attach(call.host, connect() as unknown as Connection)
  // Well past the 31 seconds after which a call checks whether its host is gone.
  vi.advanceTimersByTime(60_000)
  expect([call.status, guest.close.mock.calls.length]).toEqual([status, status === 'ended' ? 1 : 0])
})

it('ends in the end when its host has only looked in again', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const call = new Call({ userId: '1', workspace: null }, 'global', 'en', 'de')
  const host = connect()
  call.attach(call.host, host as unknown as Connection)
  call.status = 'active'
  host.socket.emit('close', 1001)
  vi.advanceTimersByTime(5000)
  // The first check comes 31 seconds after the close, 26 after this sign of life, so it sets
  // another. At 62 seconds the host has been silent for 57, more than the 30 allowed, and the call
  // ends.
  call.hostSeenAt = Date.now()
  vi.advanceTimersByTime(120_000)
  expect(call.status).toBe('ended')
})

it('tells a host that the call goes on in another place', () => {
  const call = new Call({ userId: '1', workspace: null }, 'global', 'en', 'de')
  const [first, second] = [connect(), connect()]
  for (const host of [first, second]) call.attach(call.host, host as unknown as Connection)
  expect(first.postUnchecked.mock.calls).toEqual([
    [{ action: 'call_state', data: { state: 'ended', reason: 'replaced' } }],
  ])
  // The newcomer hears nothing: the notice goes out before it takes the side.
  expect([first.close.mock.calls.length, second.postUnchecked.mock.calls]).toEqual([1, []])
})

// The pair tells whether the seat is still taken 1 second and 61 seconds after the close. A lost
// line keeps it for 30 seconds.
it.each([
  ['withdraws', 1000, [false, false]],
  ['closes the page', 1001, [false, false]],
  ['loses the line', 1006, [true, false]],
])('frees the seat of a guest who %s before the host has answered', (_what, code, isKept) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const call = new Call({ userId: '1', workspace: null }, 'global', 'en', 'de')
  const guest = connect()
  call.seat = { name: 'Li', secret: 's', ticket: null, claims: null }
  call.expectGuest()
  call.attach(call.guest, guest as unknown as Connection)
  // Outlasts the time for which a guest is expected, so from here the open connection alone holds
  // the seat.
  vi.advanceTimersByTime(60_000)
  expect(call.session.guestJoined).toBe(true)
  guest.socket.emit('close', code)
  const seen = [1000, 60_000].map((ms) => (vi.advanceTimersByTime(ms), call.session.guestJoined))
  expect(seen).toEqual(isKept)
})

it('records who said what, as the sentences began', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const world = new World()
  world.user({ id: '1', target: 'ada@example.com' })
  const call = new Call({ userId: '1', workspace: null }, 'global', 'en', 'de')
  call.seat = { name: 'Günther', secret: '', ticket: null, claims: null }
  connectCall(world, call, {}, '1.1')
  // Without a voice or a clone speakTo returns at once, so no speech is made.
  call.host.voice = call.guest.voice = null
  // At 32,000 bytes a second this is 100 ms of sound, as much as the clock advances for each
  // frame.
  const frame = Buffer.alloc(3200, 42)
  for (let at = 0; at < 60; at += 1) {
    vi.advanceTimersByTime(100)
    hear(world, call, call.host, frame)
    // The answer is shorter, and so ends first.
    if (at > 2) hear(world, call, call.guest, frame)
  }
  // Ending flushes both recognisers before the task is closed, so sentences still under way can
  // reach the record.
  call.end('host_ended')
  const { paragraphList } = paragraphsOf(world, findMeeting(world, call.task!.id)!)
  const spoken = paragraphList.slice(0, 2).map(({ speakerId, sourceText }) => [speakerId, sourceText])
  // The guest began later but finished first. The host's sentence still leads, because places are
  // given at the beginning.
  expect(spoken).toEqual([
    ['1', expect.stringContaining('Good morning, everyone')],
    ['2', expect.stringContaining('Guten Morgen')],
  ])
  const starts = paragraphList.map(({ startTime }) => startTime!)
  expect(starts).toEqual(starts.toSorted((a, b) => a - b))
  const names = speakersOf(world, call.task!.id).profiles.map(({ alias }) => alias)
  expect(names).toEqual(['ada', 'Günther'])
})
