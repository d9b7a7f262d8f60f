/** The program `recording-m4a`, which encodes, checks and flushes the library's files. */
import { open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { isWindows } from '@shared/systemName'
import type { RunningProgram, StartProgram } from '../../programs/runningProgram'
import { moveFile } from '../disk/files'
import { hasCode, RecordingError } from '../errors'

const OUTPUT_LIMIT_BYTES = 2 * 1024 * 1024
const EXIT_INVALID = 2

export interface RecordingHelper {
  /** Encodes the samples into the empty file. It settles only when the program has ended. */
  transcode(samples: AsyncIterable<Uint8Array>, path: string, signal: AbortSignal): Promise<void>
  publish(temporary: string, final: string): Promise<void>
  sync(path: string): Promise<void>
  validate(path: string, samples: number, signal: AbortSignal): Promise<boolean>
  peaks(path: string): Promise<Uint8Array>
}

async function readOutput({ output, kill }: RunningProgram): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of output as AsyncIterable<Uint8Array>) {
    size += piece.length
    if (size > OUTPUT_LIMIT_BYTES) kill()
    else pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

export function createRecordingHelper(find: () => string | null, start: StartProgram): RecordingHelper {
  function startRecordingHelper(args: string[], signal?: AbortSignal): RunningProgram {
    const path = find()
    if (!path) throw new RecordingError('Recording helper unavailable')
    signal?.throwIfAborted()
    return start(path, args, signal)
  }

  async function run(args: string[], signal?: AbortSignal) {
    const program = startRecordingHelper(args, signal)
    const [output, code] = await Promise.all([readOutput(program), program.ended])
    return { output, code }
  }

  async function succeed(...args: string[]): Promise<Buffer> {
    const { output, code } = await run(args)
    if (code !== 0) throw new Error(`The recording helper failed at ${args[0]} (${code})`)
    return output
  }

  async function transcode(samples: AsyncIterable<Uint8Array>, path: string, signal: AbortSignal) {
    const program = startRecordingHelper([path], signal)
    // Nobody reads it, and a full pipe would hold the program up for ever.
    program.output.resume()
    let failure: unknown
    let isFed = true
    await pipeline(samples, program.input).catch((error: unknown) => {
      // To the program, sound that broke off looks like sound that has ended.
      isFed = false
      program.kill()
      if (!hasCode(error, 'EPIPE', 'EOF', 'ERR_STREAM_PREMATURE_CLOSE')) failure = error
    })
    if ((await program.ended) !== 0 || !isFed) throw failure ?? new RecordingError('Recording export failed')
  }

  return {
    transcode,
    publish: async (temporary, final) => void (await succeed('--publish', temporary, final)),
    sync: async (path) => void (await succeed('--sync', path)),
    peaks: (path) => succeed('--peaks', path),
    async validate(path, samples, signal) {
      const { code } = await run(['--validate', path, String(samples)], signal)
      if (code !== 0 && code !== EXIT_INVALID)
        throw new Error(`The recording helper can't validate (${code})`)
      return code === 0
    },
  }
}

/** Moves a file into its place so that a loss of power can't undo it. */
export async function publishRecordingFile(helper: RecordingHelper, temporary: string, final: string) {
  // A Windows machine that plays another system still can't flush a folder.
  if (isWindows || process.platform === 'win32') return helper.publish(temporary, final)
  await moveFile(temporary, final)
  const directory = await open(dirname(final), 'r')
  await directory.sync().finally(() => directory.close())
  await helper.sync(final)
}
