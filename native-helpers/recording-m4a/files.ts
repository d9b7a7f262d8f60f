import { constants, type FileHandle, open, rename } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const FLAGS = { read: constants.O_RDONLY, write: constants.O_RDWR }

/** Never creates a file and never follows a link. */
export async function withFile<T>(
  path: string,
  use: keyof typeof FLAGS,
  work: (file: FileHandle) => Promise<T>,
): Promise<T> {
  const file = await open(path, FLAGS[use] | (constants.O_NOFOLLOW ?? 0))
  try {
    return await work(file)
  } finally {
    await file.close()
  }
}

/** A disk that runs full takes a part of the bytes without an error. */
export async function writeAt(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length;) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done)
    if (!bytesWritten) throw new Error('The file takes no more bytes')
    done += bytesWritten
  }
}

export async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length)
  for (let done = 0; done < length;) {
    const { bytesRead } = await file.read(bytes, done, length - done, position + done)
    if (!bytesRead) throw new Error('The file ended early')
    done += bytesRead
  }
  return bytes
}

/** Windows flushes only what is open for writing. */
export const sync = (path: string): Promise<void> => withFile(path, 'write', (file) => file.sync())

/** Two seconds in all. */
const PAUSES_MS = [10, 40, 100, 250, 600, 1000]

/** A virus scanner that looks into a file keeps Windows from moving it for a moment. */
async function move(from: string, to: string): Promise<void> {
  for (const pauseMs of PAUSES_MS) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!['EPERM', 'EACCES', 'EBUSY'].includes(String((error as NodeJS.ErrnoException).code))) throw error
    }
    await sleep(pauseMs)
  }
  return rename(from, to)
}

export async function publish(temporary: string, final: string): Promise<void> {
  await sync(temporary)
  await move(temporary, final)
  // Windows can't flush a folder; there the new name is flushed with the file.
  if (process.platform === 'win32') await sync(final)
  else await withFile(dirname(final), 'read', (folder) => folder.sync())
}
