/** Two seconds: what the microphone has not asked for by then is out of date. */
const CAPACITY = 32_000

/** Windows system samples that wait to be added into microphone frames. */
export interface WindowsSystemPcmFifo {
  readonly length: number
  /** Keeps the newest samples; the oldest leave first. */
  push(samples: Int16Array): void
  clear(): void
  /** A new frame of the same length with the oldest waiting samples added. */
  mix(frame: Int16Array): Int16Array
}

export function createWindowsSystemPcmFifo(): WindowsSystemPcmFifo {
  const ring = new Int16Array(CAPACITY)
  let start = 0
  let length = 0

  function push(samples: Int16Array): void {
    const newest = samples.length > CAPACITY ? samples.subarray(samples.length - CAPACITY) : samples
    const overflow = Math.max(0, length + newest.length - CAPACITY)
    start = (start + overflow) % CAPACITY
    length -= overflow
    const end = (start + length) % CAPACITY
    const untilWrap = Math.min(newest.length, CAPACITY - end)
    ring.set(newest.subarray(0, untilWrap), end)
    ring.set(newest.subarray(untilWrap), 0)
    length += newest.length
  }

  function mix(frame: Int16Array): Int16Array {
    const mixed = new Int16Array(frame)
    const count = Math.min(length, frame.length)
    for (let i = 0; i < count; i++) mixed[i] = clampInt16(frame[i]! + ring[(start + i) % CAPACITY]!)
    start = (start + count) % CAPACITY
    length -= count
    return mixed
  }

  return {
    get length() {
      return length
    },
    push,
    clear() {
      start = 0
      length = 0
    },
    mix,
  }
}

const clampInt16 = (value: number): number => Math.max(-32_768, Math.min(32_767, value))
