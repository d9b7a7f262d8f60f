/** Bundles the desktop shell into a folder that Electron can be started with. */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, type BuildOptions } from 'esbuild'
import { buildRecordingHelper } from '../../native-helpers/recording-m4a/build'
import {
  type BuildSettings,
  isSwitchable,
  ownAppUrl,
  PLACEHOLDER_DOMAIN,
} from '../../src/shared/desktop/buildSettings'
import { PRODUCT_NAME } from '../../src/shared/productName'
import { shellVersionName } from '../../src/shared/desktop/shellVersion'

export const inProject = (path: string): string => fileURLToPath(new URL(`../../${path}`, import.meta.url))

/** The updater is a CommonJS package, and asks for Node's and Electron's modules in that way. */
const REQUIRE = `import { createRequire as makeRequire } from "node:module";
const require = makeRequire(import.meta.url);`

export interface ShellBuild {
  /** Gets `package.json`, `main.mjs`, `preload.cjs`, `scriptHost.cjs` and the folder `native-helpers`. */
  outdir: string
  settings: BuildSettings
  /** Changes to the two bundles, for a host other than Electron. */
  host?: { main: BuildOptions; preload: BuildOptions }
}

export class RefusedBuild extends Error {}

/** An installed shell gives its page the microphone and the updater, and can't be told another address later. */
export function checkRelease(settings: BuildSettings): void {
  if (isSwitchable(settings.environment)) return
  const address = ownAppUrl(settings)
  const refuse = (reason: string): never => {
    throw new RefusedBuild(`A ${settings.environment} build can't ${reason} (see .env.example).`)
  }
  if (!/^https:\/\//i.test(address) || !URL.canParse(address)) refuse(`open ${address}: it needs https`)
  if (`.${new URL(address).hostname}`.endsWith(`.${PLACEHOLDER_DOMAIN}`)) {
    refuse(`open the placeholder ${address}: set VITE_SERVICE_DOMAIN`)
  }
  if (settings.appId.startsWith('example.')) refuse(`be called ${settings.appId}: set ROVUZE_APP_ID`)
}

async function writeManifest(outdir: string): Promise<void> {
  const project = JSON.parse(await readFile(inProject('package.json'), 'utf8')) as Record<string, string>
  const { name, description } = project
  const manifest = {
    name,
    productName: PRODUCT_NAME,
    // What the updater compares must be what the shell tells the service.
    version: shellVersionName(process.platform),
    description,
    author: 'Rovuze',
    main: 'main.mjs',
  }
  await writeFile(join(outdir, 'package.json'), `${JSON.stringify(manifest, null, 2)}\n`)
}

export async function buildShell({ outdir, settings, host }: ShellBuild): Promise<void> {
  checkRelease(settings)
  const isRelease = !isSwitchable(settings.environment)
  const common: BuildOptions = {
    absWorkingDir: inProject(''),
    tsconfig: inProject('tsconfig.json'),
    outdir,
    bundle: true,
    platform: 'node',
    target: 'es2022',
    external: ['electron'],
    logLevel: 'warning',
    define: {
      'process.env.ROVUZE_BUILD_SETTINGS': JSON.stringify(JSON.stringify(settings)),
      ...(isRelease && { 'process.env.ROVUZE_PLATFORM': '""' }),
    },
  }
  await Promise.all([
    build({
      ...common,
      entryPoints: { main: 'src/main/index.ts' },
      outExtension: { '.js': '.mjs' },
      format: 'esm',
      banner: { js: REQUIRE },
      sourcemap: !isRelease && 'inline',
      sourcesContent: false,
      ...host?.main,
    }),
    build({
      ...common,
      entryPoints: { preload: 'src/bridge/index.ts' },
      outExtension: { '.js': '.cjs' },
      format: 'cjs',
      ...host?.preload,
    }),
    build({
      ...common,
      entryPoints: ['src/main/programs/scriptHost.ts'],
      outExtension: { '.js': '.cjs' },
      format: 'cjs',
    }),
    buildRecordingHelper(join(outdir, 'native-helpers')),
  ])
  await writeManifest(outdir)
}
