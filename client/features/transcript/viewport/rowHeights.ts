/** Row heights with fast sums: finding the row at an offset stays cheap in a transcript of any length. */

const lowestBit = (value: number): number => value & -value

/** A Fenwick tree that can grow and shrink at its end. */
export class RowHeightTree {
  readonly values: number[] = []
  /** Element i holds the sum of the rows i - lowestBit(i) + 1 to i, counted from 1. */
  readonly tree: number[] = [0]

  get length(): number {
    return this.values.length
  }

  /** Height of the first rows together, which is the offset of the row behind them. */
  prefix(rows: number): number {
    let sum = 0
    for (let at = Math.min(rows, this.length); at > 0; at -= lowestBit(at)) sum += this.tree[at]!
    return sum
  }

  append(height: number): void {
    const at = this.length + 1
    this.tree.push(height + this.prefix(at - 1) - this.prefix(at - lowestBit(at)))
    this.values.push(height)
  }

  truncate(rows: number): void {
    this.values.length = rows
    this.tree.length = rows + 1
  }

  set(row: number, height: number): void {
    const difference = height - this.values[row]!
    this.values[row] = height
    for (let at = row + 1; at <= this.length; at += lowestBit(at)) this.tree[at]! += difference
  }

  /** The row that contains an offset; a border belongs to the row that starts there. */
  at(offset: number): number {
    let row = 0
    let left = offset
    for (let step = 2 ** Math.floor(Math.log2(Math.max(1, this.length))); step >= 1; step /= 2) {
      const height = this.tree[row + step]
      if (height === undefined || height > left) continue
      row += step
      left -= height
    }
    return Math.max(0, Math.min(row, this.length - 1))
  }
}
