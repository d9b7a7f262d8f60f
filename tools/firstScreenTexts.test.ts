/*
 * Checks how keys are read out of a source, which imports count as waiting for the remaining
 * texts, and that the walk from the first screen gets as far as the controls.
 */
import { expect, it } from 'vitest'
import { findEarlyUses, isInsideWaitingCall, keysNamedIn } from './firstScreenTexts'

/**
 * `orders.title` is there to be left out: a branch is matched with its dot, so `order.state` looks
 * for `order.state.`.
 */
const KEYS = ['order.title', 'order.state.paid', 'order.state.open', 'orders.title']

it.each([
  ["t('order.title')", ['order.title']],
  ['t(`order.state.${state}`)', ['order.state.paid', 'order.state.open']],
  ["const branch = 'order.state'", ['order.state.paid', 'order.state.open']],
  ['<b :title="order.title" />', []],
])('%s names %j', (source, named) => {
  expect(keysNamedIn(source, KEYS)).toEqual(named)
})

it.each([
  ["loadLater(async () => (await import('./A')).A)", true],
  ["addGlobalDialog({ isWanted: () => on(), load: () => import('./A') })", true],
  ["loadLater(() => b()); import('./A')", false],
])('%s waits for the texts: %s', (source, waits) => {
  expect(isInsideWaitingCall(source, source.indexOf('import('))).toBe(waits)
})

it('follows the imports of the first screen down to the controls', () => {
  expect([...findEarlyUses(['audioControl.startTranslation']).keys()]).toHaveLength(1)
})
