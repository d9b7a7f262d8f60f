import { join } from 'node:path'
import { startProgram } from '../../../src/main/programs/runningProgram'
import { createRecordingHelper } from '../../../src/main/recordings/archive/helper'
import { createRecordingStorage } from '../../../src/main/recordings/storage'

export { RecordingPlaybackGrants } from '../../../src/main/recordings/playback/grants'

export const SCOPE = { userId: 1, region: 'global' }
export const OWNER = 1

/** It keeps no reserve, so it writes until the disk is really full. */
export const openStorage = (root: string, helperFolder = import.meta.dirname) =>
  createRecordingStorage(root, {
    helper: createRecordingHelper(
      () => join(helperFolder, 'recording-m4a.mjs'),
      (path, args, signal) => startProgram(process.execPath, [path, ...args], signal),
    ),
    environment: () => 'local',
    freeBytes: async () => Infinity,
  })

/** Noise that depends on its place alone, so that any part of it can be made again. */
export const soundAt = (start: number, bytes: number): Buffer =>
  Buffer.from(
    Int16Array.from({ length: bytes / 2 }, (_, at) => Math.imul((start / 2 + at) ** 2, 0x9e3779b1) >> 19)
      .buffer,
  )
