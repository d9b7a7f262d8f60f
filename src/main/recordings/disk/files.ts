/** File access that follows no link and leaves no half-written record behind. */
import fs, { type BigIntStats, type Stats } from 'node:fs'
import { constants, type FileHandle, lstat, mkdir, open, rename, statfs, unlink } from 'node:fs/promises'
import { promisify } from 'node:util'
import { isWindows } from '@shared/systemName'
import { sleep } from '@shared/util/time'
import { isHeld, isMissing, RecordingError } from '../errors'

const { O_APPEND, O_CREAT, O_EXCL, O_NOFOLLOW = 0, O_RDONLY, O_RDWR, O_TRUNC, O_WRONLY } = constants

const FILE_MODE = 0o600
const DIRECTORY_MODE = 0o700
const RECORD_BYTES = 1024
/** Two seconds in all. */
const PAUSES_MS = [10, 40, 100, 250, 600, 1000]

export const OPEN = {
  read: O_RDONLY,
  change: O_RDWR,
  changeOrCreate: O_RDWR | O_CREAT,
  replace: O_WRONLY | O_CREAT | O_TRUNC,
  append: O_WRONLY | O_CREAT | O_APPEND,
  createNew: O_WRONLY | O_CREAT | O_EXCL,
}

// Opening a library takes thousands of these calls, and their callback forms cost less than the promised ones.
const linkStatus = promisify(fs.lstat)
const plain = {
  open: promisify(fs.open),
  read: promisify(fs.read),
  readFile: promisify(fs.readFile),
  close: promisify(fs.close),
}

/** A record nearly always fits into one read, which saves asking for its size. */
async function readText(descriptor: number): Promise<string> {
  const { buffer, bytesRead } = await plain.read(
    descriptor,
    Buffer.allocUnsafe(RECORD_BYTES),
    0,
    RECORD_BYTES,
    0,
  )
  return bytesRead < RECORD_BYTES ? buffer.toString('utf8', 0, bytesRead) : plain.readFile(descriptor, 'utf8')
}

export async function safeStat(path: string): Promise<Stats> {
  const status = await linkStatus(path)
  if (!status.isFile()) throw new RecordingError('Invalid recording file')
  return status
}

const isSameFile = (one: BigIntStats, other: BigIntStats): boolean =>
  one.isFile() && other.isFile() && one.dev === other.dev && one.ino === other.ino

/** Windows opens through a link whatever it is told, so the path is looked at before and after. */
async function openChecked(path: string, flags: number): Promise<FileHandle> {
  const before = await lstat(path, { bigint: true }).catch((error: unknown) => {
    if (isMissing(error) && flags & O_CREAT) return null
    throw error
  })
  if (before && !before.isFile()) throw new RecordingError('Invalid recording file')
  const file = await open(path, flags & ~O_TRUNC, FILE_MODE)
  try {
    const [after, opened] = await Promise.all([lstat(path, { bigint: true }), file.stat({ bigint: true })])
    if (!isSameFile(after, opened) || (before && !isSameFile(before, opened))) {
      throw new RecordingError('Recording file changed')
    }
    if (flags & O_TRUNC) await file.truncate(0)
    return file
  } catch (error) {
    await file.close()
    throw error
  }
}

export const openFile = (path: string, flags: number): Promise<FileHandle> =>
  isWindows ? openChecked(path, flags) : open(path, flags | O_NOFOLLOW, FILE_MODE)

export async function withFile<T>(
  path: string,
  flags: number,
  work: (file: FileHandle) => Promise<T>,
): Promise<T> {
  const file = await openFile(path, flags)
  try {
    return await work(file)
  } finally {
    await file.close()
  }
}

export async function readJson(path: string): Promise<unknown> {
  if (isWindows) return JSON.parse(await withFile(path, OPEN.read, ({ fd }) => readText(fd)))
  const descriptor = await plain.open(path, OPEN.read | O_NOFOLLOW)
  try {
    return JSON.parse(await readText(descriptor))
  } finally {
    await plain.close(descriptor)
  }
}

/** A virus scanner that looks into a file keeps Windows from moving, deleting or opening it for a moment. */
export async function whenReleased<T>(work: () => Promise<T>): Promise<T> {
  for (const pauseMs of PAUSES_MS) {
    try {
      return await work()
    } catch (error) {
      if (!isHeld(error)) throw error
    }
    await sleep(pauseMs)
  }
  return work()
}

export const moveFile = (from: string, to: string): Promise<void> => whenReleased(() => rename(from, to))

/** A link is refused: nobody here has made it. */
export async function deleteFile(path: string): Promise<void> {
  await safeStat(path)
  await whenReleased(() => unlink(path))
}

/** Writes under the temporary name, flushes, and only then moves the file into its place. */
export async function writeJson(
  value: unknown,
  temporary: string,
  final: string,
  move: (temporary: string, final: string) => Promise<void> = moveFile,
): Promise<void> {
  await withFile(temporary, OPEN.replace, async (file) => {
    await file.writeFile(JSON.stringify(value))
    await file.sync()
  })
  await move(temporary, final)
}

export async function writeAt(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length;) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done)
    if (!bytesWritten) throw new RecordingError('Recording write failed')
    done += bytesWritten
  }
}

async function checkDirectory(path: string): Promise<void> {
  if (!(await lstat(path)).isDirectory()) throw new RecordingError('Invalid recording directory')
}

export async function createDirectory(path: string): Promise<void> {
  try {
    await checkDirectory(path)
  } catch (error) {
    if (!isMissing(error)) throw error
    await mkdir(path, { recursive: true, mode: DIRECTORY_MODE })
    await checkDirectory(path)
  }
}

export async function freeBytesAt(directory: string): Promise<number> {
  const { bavail, bsize } = await statfs(directory)
  return bavail * bsize
}
