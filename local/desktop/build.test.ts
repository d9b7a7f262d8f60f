/*
 * Builds the shell into a temporary folder and reads the bridge and the main file as text, to
 * check which modules they load and which variables they still mention.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { builtinModules } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { buildShell } from './build'

it('builds for Electron a bridge that its sandbox can load, and a release that no variable can redirect', async () => {
  const outdir = await mkdtemp(join(tmpdir(), 'rovuze-build-'))
  try {
    await buildShell({ outdir })
    const bridge = await readFile(join(outdir, 'preload.cjs'), 'utf8')
    // The length is checked because every is also true for an empty list.
    expect([...bridge.matchAll(/require\("([^"]+)"\)/g)].map(([, name]) => name)).toSatisfy(
      (names: string[]) => names.length > 0 && names.every((name) => name === 'electron'),
    )
    const shell = await readFile(join(outdir, 'main.mjs'), 'utf8')
    const imported = [...shell.matchAll(/^import .* from "([^"]+)";$/gm)].map(([, name]) => name!)
    // Built-in modules count only with their prefix, as in node:fs.
    const known = ['electron', ...builtinModules.map((name) => `node:${name}`)]
    expect(imported).toContain('electron')
    expect(imported.filter((name) => !known.includes(name))).toEqual([])
    expect(shell).not.toMatch(/process\.env\.ROVUZE_(APP_URL|BUILD)/)
  } finally {
    // Runs after a failed check too, so no folder stays behind.
    await rm(outdir, { recursive: true })
  }
})
