/** Writes an M4A file under a temporary name; its own name never stands for half a file. */
import { randomUUID } from 'node:crypto'
import { realpath, rm, writeFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, sep } from 'node:path'
import { moveFile, OPEN, withFile } from '../disk/files'
import { logFailure, RecordingError } from '../errors'
import type { RecordingHelper } from './helper'

interface M4aOptions {
  helper: RecordingHelper
  /** The target must lie outside of it. */
  libraryDirectory?: string
  /** The source is an M4A already, not samples. */
  archived?: boolean
  /**
   * With it, `commit` does the move to the final name, and `temporary` is a fixed name instead of
   * a random one.
   */
  archive?: { temporary: string; commit(temporary: string): Promise<void> }
}

async function expectOutside(directory: string, target: string): Promise<void> {
  // The target may not exist yet, so its folder is resolved, links included. From `/lib`, `/lib/a`
  // gives `a` and `/lib` itself an empty path, both refused; `/out` gives `../out` and passes. An
  // absolute result means another Windows drive.
  const way = relative(await realpath(directory), await realpath(dirname(target)))
  if (way.split(sep)[0] !== '..' && !isAbsolute(way)) {
    throw new RecordingError('Select a location outside the recording library')
  }
}

export async function writeM4aFile(
  source: AsyncIterable<Uint8Array>,
  target: string,
  signal: AbortSignal,
  { helper, libraryDirectory, archived, archive }: M4aOptions,
): Promise<void> {
  if (libraryDirectory) await expectOutside(libraryDirectory, target)
  const temporary = archive?.temporary ?? join(dirname(target), `.rovuze-${randomUUID()}.m4a`)
  // A crashed run may have left this fixed name behind, and the exclusive creation below would
  // then fail.
  if (archive) await rm(temporary, { force: true })
  try {
    await withFile(temporary, OPEN.createNew, async (file) => {
      if (archived) await writeFile(file, source, { signal })
    })
    // The helper fills the file that was just created empty, and settles only after its program
    // has ended.
    if (!archived) await helper.transcode(source, temporary, signal)
    signal.throwIfAborted()
    // Flushed before the move, so that the final name can't appear ahead of the contents.
    await withFile(temporary, OPEN.change, async (file) => {
      if (!(await file.stat()).isFile()) throw new RecordingError('Invalid recording file')
      await file.sync()
    })
    await (archive ? archive.commit(temporary) : moveFile(temporary, target))
  } finally {
    // After a successful move nothing is left here, which `force` accepts. A failure is only
    // logged, so it can't replace the error that ended the work.
    await rm(temporary, { force: true }).catch(logFailure('A temporary file could not be deleted'))
  }
}
