/*
 * Checks the plan for several sets of actions, an empty one included, on the fields that each row
 * names, and that no action is lost or doubled between the groups.
 */
import { expect, it } from 'vitest'
import { planRail } from './railPlan'

it.each([
  [['start'], { slots: 1, primaryGaps: 0, gapPx: 10, isPaired: false, hasDivider: false, capsuleInsetPx: 0 }],
  [
    ['pause', 'mode', 'stop', 'share', 'profile'],
    { secondarySlots: 5, slots: 7, primaryGaps: 2, toolGaps: 0, hasDivider: true, isPaired: true, gapPx: 5 },
  ],
  [['ai', 'history', 'profile'], { secondarySlots: 3, toolGaps: 2, primaryGaps: 0, hasDivider: false }],
  [[], { slots: 1, secondaryLeastPx: 0 }],
])('%j', (ids, expected) => {
  // In the second row the mode takes three slots, so the capsule has 3 + 2 = 5, and two controls
  // make 7.
  const plan = planRail(ids.map((id) => ({ id, title: id })))
  expect(plan).toMatchObject(expected)
  expect(
    [plan.controls, plan.tools, plan.capsule]
      .flat()
      .map(({ id }) => id)
      .sort(),
  ).toEqual([...ids].sort())
})
