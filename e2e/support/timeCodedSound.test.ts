/*
 * Checks `compareSound` against recordings spliced together from numbered frames of one generated
 * sound, so that each fault is known exactly.
 */
import { readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { compareSound, writeTimeCodedSound } from './timeCodedSound'

const HEADER = 44
const FRAME_BYTES = 4096

const path = join(tmpdir(), `rovuze-sound-${process.pid}.wav`)
writeTimeCodedSound(path, 10)
const file = readFileSync(path)
rmSync(path)

/**
 * Ten seconds at 16,000 samples a second fill 78 whole frames of 2048 samples, so all 70 slices
 * are full.
 */
const frames = Array.from({ length: 70 }, (_, index) =>
  file.subarray(HEADER + index * FRAME_BYTES, HEADER + (index + 1) * FRAME_BYTES),
)
const recording = (order: number[]): Buffer =>
  Buffer.concat([file.subarray(0, HEADER), ...order.map((index) => frames[index]!)])
const all = frames.map((_, index) => index)

it.each([
  ['whole', all, false],
  ['with a frame lost', all.toSpliced(30, 1), true],
  ['with a frame doubled', all.toSpliced(30, 0, 30), true],
  ['with two frames swapped', all.toSpliced(30, 2, 31, 30), true],
])('knows a recording %s', (_, order, broken) => {
  expect(compareSound(recording(order)).brokenEdges > 0).toBe(broken)
})

it('measures how much is missing', () => {
  // Five frames of 0.128 s each are taken out: 0.64 s.
  expect(compareSound(recording(all.toSpliced(20, 5))).missingSeconds).toBeCloseTo(0.64, 1)
})
