/**
 * A disk that refuses. A test puts it between the storage and the real file system:
 *
 *   vi.mock('node:fs/promises', async (original) => (await import('./testing/faults')).withFaults(await original()))
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import type * as fileSystem from 'node:fs/promises'
import { onTestFinished } from 'vitest'

type FileSystem = typeof fileSystem
type Call = 'open' | 'rename' | 'unlink' | 'write' | 'writeFile' | 'sync' | 'datasync'

/** Gives the code of the error that the call fails with, or nothing. */
type Judge = (call: Call, path: string) => string | undefined

interface Program {
  hasEnded: boolean
  files: Set<fileSystem.FileHandle>
}

const life = new AsyncLocalStorage<Program>()
let judge: Judge = () => undefined
/** How much of each file has reached stable storage. */
export const flushedBytes = new Map<string, number>()

/** Until the test ends, or until it is given another. */
export function setFaults(next: Judge): void {
  judge = next
  onTestFinished(() => void (judge = () => undefined))
}

/** Runs work as one program, whose calls never return once it has been killed. */
export function startProgram() {
  const program: Program = { hasEnded: false, files: new Set() }
  return {
    run: <T>(work: () => T): T => life.run(program, work),
    async kill(): Promise<void> {
      program.hasEnded = true
      await Promise.allSettled([...program.files].map((file) => file.close()))
    },
  }
}

async function pass(call: Call, path: unknown): Promise<void> {
  if (life.getStore()?.hasEnded) await new Promise(() => {})
  const code = judge(call, String(path))
  if (code) throw Object.assign(new Error(`${code}: ${call} '${String(path)}'`), { code })
}

export function withFaults(real: FileSystem): FileSystem {
  async function open(...args: Parameters<FileSystem['open']>): ReturnType<FileSystem['open']> {
    const path = String(args[0])
    await pass('open', path)
    const file = await real.open(...args)
    life.getStore()?.files.add(file)
    const { write, writeFile, sync, datasync } = file
    const flush = (call: 'sync' | 'datasync', work: () => Promise<void>) => async (): Promise<void> => {
      await pass(call, path)
      const { size } = await file.stat()
      await work.call(file)
      flushedBytes.set(path, size)
    }
    const changed = {
      /** A disk that runs full takes a part of the bytes first. */
      async write(buffer: Uint8Array, offset: number, length: number, position: number) {
        await pass('write', path).catch(async (error: unknown) => {
          await Reflect.apply(write, file, [buffer, offset, length >> 2, position])
          throw error
        })
        return Reflect.apply(write, file, [buffer, offset, length, position])
      },
      async writeFile(...given: unknown[]) {
        await pass('writeFile', path)
        return Reflect.apply(writeFile, file, given)
      },
      sync: flush('sync', sync),
      datasync: flush('datasync', datasync),
    }
    return Object.assign(file, changed)
  }
  return {
    ...real,
    open,
    async rename(from, to) {
      await pass('rename', to)
      return real.rename(from, to)
    },
    async unlink(path) {
      await pass('unlink', path)
      return real.unlink(path)
    },
  }
}
