/*
 * Builds a production shell once into a temporary folder, with its packaging files, and inspects
 * what was written there. The first two tests only read that folder, which is removed at the end.
 * The last one needs no build: it asks checkRelease directly which combinations of environment and
 * variables may be released.
 */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { builtinModules } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { validateConfiguration } from 'app-builder-lib/out/util/config/config.js'
import type { Configuration } from 'electron-builder'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  type BuildEnvironment,
  type BuildVariables,
  resolveBuildSettings,
} from '@shared/desktop/buildSettings'
import { shellVersionName } from '../../src/shared/desktop/shellVersion'
import { buildShell, checkRelease } from './buildShell'
import { writePackaging } from './packaging'

const OURS = { VITE_SERVICE_DOMAIN: 'interpreting.org' }

let outdir: string
const built = (name: string): Promise<string> => readFile(join(outdir, name), 'utf8')

beforeAll(async () => {
  outdir = await mkdtemp(join(tmpdir(), 'rovuze-build-'))
  const settings = resolveBuildSettings('production', OURS)
  await buildShell({ outdir, settings })
  await writePackaging(outdir, settings)
})
afterAll(() => rm(outdir, { recursive: true }))

it('builds for Electron a bridge that its sandbox can load, and a release that no variable can redirect', async () => {
  const bridge = await built('preload.cjs')
  // The sandbox offers a preload script few modules, so everything but Electron must have been
  // bundled into it.
  expect(new Set([...bridge.matchAll(/require\("([^"]+)"\)/g)].map(([, name]) => name))).toEqual(
    new Set(['electron']),
  )
  const manifest = JSON.parse(await built('package.json')) as Record<string, string>
  expect(manifest).toMatchObject({ name: 'rovuze', version: shellVersionName(process.platform) })
  // Node only parses the file here, since running it would need Electron. A syntax error gives a
  // failing exit code, which rejects the promise.
  await promisify(execFile)(process.execPath, ['--check', join(outdir, manifest.main!)])

  const shell = await built(manifest.main!)
  // Finds static imports at the start of a line, and the __require calls that esbuild leaves for
  // CommonJS packages.
  const imported = [...shell.matchAll(/(?:^import .* from |\b__require\()"([^"]+)"/gm)].map(
    ([, name]) => name!,
  )
  const known = ['electron', ...builtinModules]
  expect(imported).toContain('electron')
  // A package that was left outside the bundle would be missing once installed. The prefix goes
  // first, as builtinModules lists "fs" for "node:fs".
  expect(imported.filter((name) => !known.includes(name.replace('node:', '')))).toEqual([])
  expect(shell).toContain('https://app.interpreting.org')
  // A variable still read by name in the bundle could change an installed shell, so the build must
  // have replaced these by fixed values.
  expect(shell + bridge).not.toMatch(/env\.ROVUZE_(APP_|BUILD|PLATFORM)|sourceMappingURL/)
})

it('leaves a packaging configuration that is valid, and names only files that are there', async () => {
  const configuration = JSON.parse(await built('electron-builder.json')) as Configuration
  await validateConfiguration(configuration, { isEnabled: false } as never)
  const { appId, files, mac, win, electronFuses } = configuration
  expect(appId).toBe('org.interpreting.desktop')
  const named = [files, mac!.icon, mac!.entitlements, win!.icon].flat() as string[]
  expect(named.filter((name) => !existsSync(join(outdir, name)))).toEqual([])

  // Without the transcoder no recording is archived.
  for (const [system, options] of Object.entries({ mac, win })) {
    const folders = options!.extraResources as { from: string; to: string }[]
    // Two entries share this target on each system. The first is the folder inside outdir, and the
    // second an absolute path in desktop-build, so their order in the configuration matters.
    const { from } = folders.find(({ to }) => to === `${system}-native-helpers`)!
    expect(existsSync(join(outdir, from, 'recording-m4a.mjs'))).toBe(true)
  }
  expect(electronFuses?.runAsNode).toBe(false)
})

// The third column is a part of the expected message, and null means that the build is allowed. In
// the fourth case the address passes, so the check gets as far as the application's id.
it.each<[BuildEnvironment, BuildVariables, string | null]>([
  ['production', {}, 'placeholder'],
  ['pre-cn', { VITE_WEB_APP_ORIGIN: 'https://app.interpreting.org' }, 'placeholder'],
  ['production', { ...OURS, VITE_WEB_APP_ORIGIN: 'http://app.interpreting.org' }, 'needs https'],
  ['production', { VITE_WEB_APP_ORIGIN: 'https://app.interpreting.org' }, 'ROVUZE_APP_ID'],
  ['test-global', OURS, null],
  ['development', {}, null],
])('a %s build with %j is refused for: %s', (environment, variables, reason) => {
  const check = expect(() => checkRelease(resolveBuildSettings(environment, variables)))
  if (reason) check.toThrow(reason)
  else check.not.toThrow()
})
