import { createHash } from 'node:crypto'
import { copyFileSync, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build, loadEnv } from 'vite'

/** Base that a local build carries; whoever serves the build puts the real port in its place. */
export const LOCAL_API_BASE = 'http://127.0.0.1:8080'
/** The same for region `cn`. Only its origin counts, so the one service answers unless another is put here. */
export const LOCAL_CN_BASE = `${LOCAL_API_BASE}/region-cn`
/** A local build offers links into the phone app on this origin, which nobody serves. */
export const LOCAL_HANDOFF_ORIGIN = 'https://open.rovuze.example'
/** `ROVUZE_DIST` gives a run a build of its own, so that several can go on in one checkout. */
export const CLIENT_DIST = process.env.ROVUZE_DIST ?? 'dist/client'
/** What a local build loads in place of the CAPTCHA service's script. */
export const LOCAL_CAPTCHA_SCRIPT = 'local/captcha/challenge.js'
const BUILT_CAPTCHA_SCRIPT = '/local-captcha.js'

const SOURCES = [
  'client',
  LOCAL_CAPTCHA_SCRIPT,
  'src/shared',
  'vite.config.ts',
  'package-lock.json',
  'tools/clientBuild.ts',
  'tools/contentPolicy.ts',
  'tools/firstScreenScript.ts',
]
/** Says what the build beside it was made from. */
export const MARK = `${CLIENT_DIST}.mark`

/** The base of a real service, when a setting names one; the local service stands in otherwise. */
export const realServiceBase = (mode: 'production' | 'development'): string | null =>
  loadEnv(mode, process.cwd(), 'VITE_').VITE_API_BASE_URL || null

function files(path: string): string[] {
  if (!statSync(path).isDirectory()) return [path]
  return readdirSync(path)
    .toSorted()
    .flatMap((name) => files(join(path, name)))
}

function sourceMark(apiBase: string): string {
  const hash = createHash('sha256').update(apiBase)
  for (const [name, value] of Object.entries(process.env).toSorted()) {
    if (name.startsWith('VITE_')) hash.update(`${name}=${value}`)
  }
  const settings = ['.env', '.env.local', '.env.production', '.env.production.local'].filter((file) =>
    existsSync(file),
  )
  for (const file of [...SOURCES, ...settings].flatMap(files)) {
    if (!file.endsWith('.test.ts')) hash.update(file).update(readFileSync(file))
  }
  return hash.digest('hex')
}

/** Answers the undo. */
function setEnvironment(values: Record<string, string>): () => void {
  const before = Object.keys(values).map((name) => [name, process.env[name]] as const)
  Object.assign(process.env, values)
  return () => {
    for (const [name, value] of before) {
      if (value === undefined) delete process.env[name]
      else process.env[name] = value
    }
  }
}

/** Builds the client when its sources have changed since the last time. `quiet` prints errors only. */
export async function buildClient(apiBase: string, { quiet = false } = {}): Promise<void> {
  const mark = sourceMark(apiBase)
  if (existsSync(join(CLIENT_DIST, 'index.html')) && existsSync(MARK) && readFileSync(MARK, 'utf8') === mark)
    return
  // The test runner's NODE_ENV would bring Vue's development code into the build.
  const restoreEnvironment = setEnvironment({ VITE_API_BASE_URL: apiBase, NODE_ENV: 'production' })
  const localSettings = {
    'import.meta.env.VITE_API_ORIGIN_CN': JSON.stringify(LOCAL_CN_BASE),
    'import.meta.env.VITE_APP_HANDOFF_ORIGIN': JSON.stringify(LOCAL_HANDOFF_ORIGIN),
    'import.meta.env.VITE_CAPTCHA_SCRIPT': JSON.stringify(BUILT_CAPTCHA_SCRIPT),
  }
  const define = apiBase === LOCAL_API_BASE ? localSettings : {}
  try {
    await build({ logLevel: quiet ? 'error' : 'warn', define, build: { outDir: resolve(CLIENT_DIST) } })
  } finally {
    restoreEnvironment()
  }
  if (apiBase === LOCAL_API_BASE) copyFileSync(LOCAL_CAPTCHA_SCRIPT, join(CLIENT_DIST, BUILT_CAPTCHA_SCRIPT))
  writeFileSync(MARK, mark)
}
