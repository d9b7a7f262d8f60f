/**
 * Bundles the shell. For Electron the module `electron` stays what it is; for an installed browser the same
 * sources are bundled with the module in `electron/` in its place, and nothing else differs.
 */
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, type BuildOptions } from 'esbuild'
import { buildRecordingHelper } from '../../native-helpers/recording-m4a/build'
import type { BuildEnvironment } from '../../src/main/stage/build'

const root = fileURLToPath(new URL('../..', import.meta.url))
const here = (path: string): string => join(root, path)

/** Variables of the builder that become part of the shell. */
const FIXED = [
  'VITE_SERVICE_DOMAIN',
  'VITE_WEB_APP_ORIGIN',
  'ROVUZE_APP_URL_DEV',
  'ROVUZE_APP_URL_TEST',
  'ROVUZE_APP_URL_TEST_GLOBAL',
  'ROVUZE_APP_URL_PRE_CN',
  'ROVUZE_APP_URL_PRE_GLOBAL',
]

export interface ShellBuild {
  /** Gets `main.mjs`, which Electron is started with, `preload.cjs`, and the folder `native-helpers`. */
  outdir: string
  environment?: BuildEnvironment
  /** Where the client is served in a development build. */
  localAppUrl?: string
  host?: 'electron' | 'browser'
}

export async function buildShell({
  outdir,
  environment = 'production',
  localAppUrl,
  host = 'electron',
}: ShellBuild): Promise<void> {
  const values: Record<string, string | undefined> = {
    ...Object.fromEntries(FIXED.map((name) => [name, process.env[name]])),
    ROVUZE_APP_URL_LOCAL: localAppUrl,
    ROVUZE_BUILD_ENVIRONMENT: environment,
  }
  const shared: BuildOptions = {
    absWorkingDir: root,
    tsconfig: here('tsconfig.json'),
    bundle: true,
    target: 'es2022',
    logLevel: 'warning',
    define: Object.fromEntries(
      Object.entries(values).map(([name, value]) => [`process.env.${name}`, JSON.stringify(value ?? '')]),
    ),
  }
  const inBrowser = host === 'browser'
  await Promise.all([
    build({
      ...shared,
      entryPoints: { main: here('src/main/index.ts') },
      outdir,
      outExtension: { '.js': '.mjs' },
      platform: 'node',
      format: 'esm',
      sourcemap: 'inline',
      ...(inBrowser
        ? { alias: { electron: here('local/desktop/electron/index.ts') } }
        : { external: ['electron'] }),
    }),
    build({
      ...shared,
      entryPoints: { preload: here('src/bridge/index.ts') },
      outdir,
      outExtension: { '.js': '.cjs' },
      ...(inBrowser
        ? { platform: 'browser', format: 'iife', alias: { electron: here('local/desktop/page/electron.ts') } }
        : { platform: 'node', format: 'cjs', external: ['electron'] }),
    }),
    buildRecordingHelper(join(outdir, 'native-helpers')),
    inBrowser &&
      build({ ...shared, entryPoints: [here('local/desktop/page/pageWorld.ts')], outdir, format: 'iife' }),
  ])
}
