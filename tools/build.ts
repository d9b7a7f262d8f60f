/** `npm run build [environment]`: the client for a web server, and the desktop shell that opens it. */
import { rm } from 'node:fs/promises'
import { resolve } from 'node:path'
import { build, loadEnv } from 'vite'
import { BUILD_ENVIRONMENTS, ownAppUrl, resolveBuildSettings } from '../src/shared/desktop/buildSettings'
import { CLIENT_DIST, MARK } from './clientBuild'
import { buildShell, checkRelease, inProject, RefusedBuild } from './shell/buildShell'
import { writePackaging } from './shell/packaging'

const SHELL_DIST = 'dist/desktop'

async function buildAll(wanted = 'development'): Promise<void> {
  const environment = BUILD_ENVIRONMENTS.find((name) => name === wanted)
  if (!environment) throw new RefusedBuild(`Choose from: ${BUILD_ENVIRONMENTS.join(', ')}.`)
  const settings = resolveBuildSettings(environment, loadEnv('production', '.', ['VITE_', 'ROVUZE_']))
  // Before anything of the last build goes.
  checkRelease(settings)
  const outdir = inProject(SHELL_DIST)
  await rm(outdir, { recursive: true, force: true })
  await buildShell({ outdir, settings })
  await writePackaging(outdir, settings)
  // `npm start` must not take this build for its own.
  await rm(MARK, { force: true })
  await build({ build: { outDir: resolve(CLIENT_DIST) } })
  console.log(`The ${environment} shell is in ${SHELL_DIST}. It opens ${ownAppUrl(settings)}.`)
}

try {
  await buildAll(process.argv[2])
} catch (error) {
  if (!(error instanceof RefusedBuild)) throw error
  console.error(error.message)
  process.exitCode = 1
}
