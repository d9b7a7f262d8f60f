// @vitest-environment node
import { expect, test } from 'vitest'
import { RowHeightTree } from './rowHeights'

test('finds rows and offsets like a plain sum, whatever was added, cut off or measured', () => {
  let seed = 3
  // The fixed seed repeats the same steps in each run. The product stays below 2 ** 53, so the
  // remainder is exact.
  const random = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below
  const tree = new RowHeightTree()
  expect([tree.at(10), tree.prefix(3)]).toEqual([0, 0])
  const plain: number[] = []
  for (let step = 0; step < 400; step++) {
    const kind = random(6)
    // At most two rows go from at least four, so the list is never empty when a row is drawn from
    // it below.
    if (kind === 0 && plain.length > 3) {
      plain.length -= random(3)
      tree.truncate(plain.length)
    } else if (kind < 3 && plain.length > 0) {
      const row = random(plain.length)
      plain[row] = random(300) + 1
      tree.set(row, plain[row]!)
    } else {
      plain.push(96)
      tree.append(96)
    }
    const row = random(plain.length)
    const top = plain.slice(0, row).reduce((sum, height) => sum + height, 0)
    expect(tree.prefix(row)).toBe(top)
    // Heights are whole and at least 1, so these are the row's first and last pixel.
    expect([tree.at(top), tree.at(top + plain[row]! - 1)]).toEqual([row, row])
  }
  expect([tree.at(-5), tree.at(1e9)]).toEqual([0, plain.length - 1])
})
