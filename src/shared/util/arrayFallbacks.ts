/**
 * Array methods that the oldest accepted browsers lack and that are too handy to forbid. The page and the
 * socket's worker install them first; a browser's own methods stay.
 */
type Test = (item: unknown, index: number, list: unknown[]) => unknown

const FALLBACKS = {
  findLastIndex(this: unknown[], test: Test): number {
    let index = this.length - 1
    while (index >= 0 && !test(this[index], index, this)) index -= 1
    return index
  },
  findLast(this: unknown[], test: Test): unknown {
    return this[this.findLastIndex(test)]
  },
  toSorted(this: unknown[], compare?: (one: unknown, other: unknown) => number): unknown[] {
    return [...this].sort(compare)
  },
  toReversed(this: unknown[]): unknown[] {
    return this.map((_item, index) => this[this.length - 1 - index])
  },
  toSpliced(this: unknown[], ...change: [start: number, count: number, ...items: unknown[]]): unknown[] {
    const copy = [...this]
    copy.splice(...change)
    return copy
  },
  with(this: unknown[], index: number, item: unknown): unknown[] {
    if (index >= this.length || index < -this.length) throw new RangeError(`Invalid index: ${index}`)
    return this.toSpliced(index, 1, item)
  },
}

export function installArrayFallbacks(): void {
  for (const [name, value] of Object.entries(FALLBACKS)) {
    if (!(name in Array.prototype)) {
      Reflect.defineProperty(Array.prototype, name, { value, writable: true, configurable: true })
    }
  }
}
