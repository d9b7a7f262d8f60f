/*
 * Drives a real evidence queue through variables that stand for the user, the network, the clock
 * and the service. The queue asks for them through callbacks at each call, so a test can change
 * them between two steps. Records that the service takes end up in `sent`, in order of delivery.
 */
import { beforeEach, expect, test } from 'vitest'
import { createEvidenceQueue } from './evidenceQueue'

const MINUTE_MS = 60_000

let identity = 'global:7'
let online = false
let now = 0
let accepting = true
let sent: string[] = []

const createQueue = () =>
  createEvidenceQueue<string>({
    identity: () => identity,
    isOnline: () => online,
    // A refusal skips the push; an accepted push returns the new length, which is above zero.
    send: (record) => accepting && sent.push(record) > 0,
    now: () => now,
  })

beforeEach(() => {
  identity = 'global:7'
  online = false
  now = 0
  accepting = true
  sent = []
})

test('a full queue keeps the oldest record and gives up the second-oldest for an important one', () => {
  const queue = createQueue()
  for (let index = 1; index <= 12; index += 1) queue.add(`r${index}`, false)
  queue.add('routine', false)
  // The routine record found twelve waiting and was dropped; this one removes r2, at index 1, and
  // joins the end.
  queue.add('failure', true)
  expect(queue.size).toBe(12)

  online = true
  window.dispatchEvent(new Event('online'))
  expect(sent).toEqual(['r1', 'r3', 'r4', 'r5', 'r6', 'r7', 'r8', 'r9', 'r10', 'r11', 'r12', 'failure'])
  expect(queue.size).toBe(0)
})

test('waits while the service refuses, and forgets what is old or somebody else’s', () => {
  const queue = createQueue()
  queue.add('of an earlier user', true)
  identity = 'global:8'
  queue.add('old', true)
  now = 20 * MINUTE_MS
  queue.add('recent', true)

  online = true
  accepting = false
  queue.flush()
  expect(queue.size).toBe(2)

  accepting = true
  // The cutoff is now minute 1: the record of minute 0 goes, the one of minute 20 stays.
  now = 31 * MINUTE_MS
  queue.flush()
  expect(sent).toEqual(['recent'])
})
