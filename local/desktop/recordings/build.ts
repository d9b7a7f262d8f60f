/** Programs that run the recording storage and its real transcoder without a window, to be killed or measured. */
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { buildRecordingHelper } from '../../../native-helpers/recording-m4a/build'

/** Bundles a program beside the transcoder, where `openStorage` finds it, and gives its path. */
export async function buildStorageProgram(entry: URL, outdir: string): Promise<string> {
  const outfile = join(outdir, 'program.mjs')
  await Promise.all([
    build({ entryPoints: [fileURLToPath(entry)], outfile, bundle: true, platform: 'node', format: 'esm' }),
    buildRecordingHelper(outdir),
  ])
  return outfile
}
