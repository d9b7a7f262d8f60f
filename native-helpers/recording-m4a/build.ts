/**
 * Builds the folder that an installer copies into the application's resources, as `mac-native-helpers` or
 * `win-native-helpers`. The libraries stay files of their own: their licences let a user replace them.
 */
import { cp, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'

const here = (path: string): string => fileURLToPath(new URL(path, import.meta.url))

const LIBRARIES: Record<string, { from: string; file: string }> = {
  mediabunny: { from: 'mediabunny.min.mjs', file: 'mediabunny.mjs' },
  '@mediabunny/aac-encoder': { from: 'mediabunny-aac-encoder.mjs', file: 'aac-encoder.mjs' },
}

/** Gives the path of the program. */
export async function buildRecordingHelper(outdir: string): Promise<string> {
  const outfile = join(outdir, 'recording-m4a.mjs')
  await build({
    entryPoints: [here('main.ts')],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'es2022',
    logLevel: 'warning',
    plugins: [
      {
        name: 'libraries-beside-the-program',
        setup: (bundler) =>
          bundler.onResolve({ filter: /mediabunny/ }, ({ path }) => {
            const library = LIBRARIES[path]
            return library && { path: `./${library.file}`, external: true }
          }),
      },
    ],
  })
  for (const [name, { from, file }] of Object.entries(LIBRARIES)) {
    const text = await readFile(here(`../../node_modules/${name}/dist/bundles/${from}`), 'utf8')
    await writeFile(join(outdir, file), text.replaceAll('from "mediabunny"', 'from "./mediabunny.mjs"'))
  }
  await cp(here('licences'), join(outdir, 'recording-m4a-licences'), { recursive: true })
  return outfile
}
