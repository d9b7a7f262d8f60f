import { EventEmitter } from 'node:events'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Connection } from '../live/connection'
import { Call } from './call'

const connect = () => ({ socket: new EventEmitter(), close: vi.fn(), postUnchecked: vi.fn() })

it.each([
  ['ends when its host has closed the page', 1001, false, 'ended'],
  ['goes on when its host has lost the line', 1006, false, 'active'],
  ['goes on when its host has come back', 1001, true, 'active'],
])('%s', (_name, code, comesBack, status) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const call = new Call({ userId: '1', workspace: null }, 'global', 'en', 'de')
  const [host, guest] = [connect(), connect()]
  call.attach(call.host, host as unknown as Connection)
  call.attach(call.guest, guest as unknown as Connection)
  call.status = 'active'
  host.socket.emit('close', code)
  if (comesBack) call.attach(call.host, connect() as unknown as Connection)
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
  expect([first.close.mock.calls.length, second.postUnchecked.mock.calls]).toEqual([1, []])
})
