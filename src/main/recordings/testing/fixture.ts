import { mkdtempSync, readdirSync, readFileSync, rm, writeFileSync } from 'node:fs'
import { readFile, rename, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { onTestFinished, vi } from 'vitest'
import type { RecordingHelper } from '../archive/helper'
import { recordingScopeKey } from '../disk/layout'
import { createRecordingStorage } from '../storage'

export const SCOPE = { userId: 42, region: 'global' }
export const OWNER = 1

/** So many samples of one value. */
export const sound = (samples: number, value = 1000): Buffer =>
  Buffer.from(new Int16Array(samples).fill(value).buffer)

/** Its "M4A" is the samples as they are. */
const fakeHelper = () => ({
  transcode: vi.fn<RecordingHelper['transcode']>(async (samples, path) =>
    writeFile(path, await buffer(samples)),
  ),
  publish: rename,
  sync: async () => undefined,
  validate: async (path: string, samples: number) => (await readFile(path)).length === samples * 2,
  peaks: async () => Uint8Array.of(9, 8, 7),
})

/** A library in a folder of its own, with auto-save on. */
export async function createFixture() {
  const folder = mkdtempSync(join(tmpdir(), 'rovuze-recordings-'))
  // What still writes when a test ends gets its turn between two tries.
  onTestFinished(() => promisify(rm)(folder, { recursive: true, force: true, maxRetries: 10 }))
  const root = join(folder, 'recordings')
  const directory = join(root, recordingScopeKey(SCOPE, 'production'))
  const machine = { freeBytes: 2e9, environment: 'production' }
  const options = {
    helper: fakeHelper(),
    environment: () => machine.environment,
    freeBytes: async () => machine.freeBytes,
  }
  /** The storage of the next start of the shell. */
  const restart = () => createRecordingStorage(root, options)
  const storage = restart()
  await storage.setAutoSave(SCOPE, true)
  const path = (name: string): string => join(directory, name)
  const index = (id: string): object => JSON.parse(readFileSync(path(`${id}.json`), 'utf8'))

  return {
    folder,
    root,
    directory,
    machine,
    options,
    helper: options.helper,
    storage,
    restart,
    path,
    index,
    changeIndex: (id: string, changes: object) =>
      writeFileSync(path(`${id}.json`), JSON.stringify({ ...index(id), ...changes })),
    /** The endings of a recording's files. */
    files: (id: string) =>
      readdirSync(directory)
        .flatMap((name) => (name.startsWith(id) ? name.slice(id.length) : []))
        .sort(),
    /** One whole session; gives the recording's id. */
    async record(taskId: number, pcm = sound(3200), metadata: object = {}): Promise<string> {
      const handle = await storage.sessions.begin(SCOPE, taskId, OWNER, metadata)
      for (let at = 0; at < pcm.length; at += 65_536) {
        await storage.sessions.append(handle, pcm.subarray(at, at + 65_536), OWNER)
      }
      await storage.sessions.finish(handle, OWNER)
      return (await storage.list(SCOPE)).find((row) => row.taskId === taskId)!.id
    },
  }
}
