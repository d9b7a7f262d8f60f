/** The program `recording-m4a`, which encodes, checks and flushes the library's files. */
import { execFile, spawn } from 'node:child_process'
import { open, rename } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { isWindows } from '@shared/systemName'
import { hasCode, RecordingError } from '../errors'

const OUTPUT_LIMIT_BYTES = 2 * 1024 * 1024
const EXIT_INVALID = '2'

export interface RecordingHelper {
  /** Encodes the samples into the empty file. It settles only when the program has ended. */
  transcode(samples: AsyncIterable<Uint8Array>, path: string, signal: AbortSignal): Promise<void>
  publish(temporary: string, final: string): Promise<void>
  sync(path: string): Promise<void>
  validate(path: string, samples: number, signal: AbortSignal): Promise<boolean>
  peaks(path: string): Promise<Uint8Array>
}

export function createRecordingHelper(find: () => string | null): RecordingHelper {
  /** An installed application has no `node`, but its own program becomes one when it is told so. */
  function resolveRecordingHelper(args: string[]) {
    const path = find()
    if (!path) throw new RecordingError('Recording helper unavailable')
    return path.endsWith('.mjs')
      ? {
          program: process.execPath,
          args: [path, ...args],
          env: { ...process.env, ELECTRON_RUN_AS_NODE: '1', ROVUZE_SHELL_PID: String(process.pid) },
        }
      : { program: path, args, env: process.env }
  }

  async function run(command: string[], signal?: AbortSignal): Promise<Buffer> {
    const { program, args, env } = resolveRecordingHelper(command)
    const options = {
      env,
      signal,
      windowsHide: true,
      encoding: 'buffer',
      maxBuffer: OUTPUT_LIMIT_BYTES,
    } as const
    return (await promisify(execFile)(program, args, options)).stdout
  }

  async function transcode(samples: AsyncIterable<Uint8Array>, path: string, signal: AbortSignal) {
    signal.throwIfAborted()
    const { program, args, env } = resolveRecordingHelper([path])
    const child = spawn(program, args, {
      env,
      signal,
      windowsHide: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    let failure: unknown
    child.on('error', (error) => (failure ??= error))
    const exited = new Promise<number | null>((resolve) => child.once('close', resolve))
    let isFed = true
    await pipeline(samples, child.stdin).catch((error: unknown) => {
      // To the program, sound that broke off looks like sound that has ended.
      isFed = false
      child.kill()
      if (!hasCode(error, 'EPIPE', 'EOF', 'ERR_STREAM_PREMATURE_CLOSE')) failure ??= error
    })
    if ((await exited) !== 0 || !isFed) throw failure ?? new RecordingError('Recording export failed')
  }

  return {
    transcode,
    publish: async (temporary, final) => void (await run(['--publish', temporary, final])),
    sync: async (path) => void (await run(['--sync', path])),
    peaks: (path) => run(['--peaks', path]),
    validate: (path, samples, signal) =>
      run(['--validate', path, String(samples)], signal).then(
        () => true,
        (error: unknown) => {
          if (hasCode(error, EXIT_INVALID)) return false
          throw error
        },
      ),
  }
}

/** Moves a file into its place so that a loss of power can't undo it. */
export async function publishRecordingFile(helper: RecordingHelper, temporary: string, final: string) {
  // A Windows machine that plays another system still can't flush a folder.
  if (isWindows || process.platform === 'win32') return helper.publish(temporary, final)
  await rename(temporary, final)
  const directory = await open(dirname(final), 'r')
  await directory.sync().finally(() => directory.close())
  await helper.sync(final)
}
