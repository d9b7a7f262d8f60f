import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { buildStorageProgram } from '../../local/desktop/recordings/build'
import type { Figure } from './figure'

/** In a process of its own, built as the shell is, so that its memory is the storage's alone. */
export async function measureRecordings(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'rovuze-bench-'))
  try {
    const program = await buildStorageProgram(new URL('recordingsProgram.ts', import.meta.url), folder)
    const { stdout } = await promisify(execFile)(process.execPath, ['--expose-gc', program, folder])
    return JSON.parse(stdout) as Figure[]
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
