/** Where the helpers of macOS lie. A development tree builds them from their sources when it needs them. */
import { existsSync, mkdirSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { app } from 'electron'
import { findStandIn } from '../../device/nativeParts'
import { runHelperCommand } from '../helpers/runHelperCommand'

interface MacHelper {
  name: string
  sourceFile: string
  /** Parts of the system that it is linked with. */
  frameworks: string[]
}

export const TAP_HELPER: MacHelper = {
  name: 'rovuze-mac-virtual-mic-helper',
  sourceFile: 'macVirtualMicHelper.swift',
  frameworks: ['CoreAudio', 'Foundation'],
}

export const VOICE_MIC_HELPER: MacHelper = {
  name: 'rovuze-mac-voice-mic-helper',
  sourceFile: 'macVoiceMicHelper.swift',
  frameworks: ['AVFoundation', 'Foundation'],
}

function findPackaged({ name }: MacHelper): string | undefined {
  const resources: string | undefined = process.resourcesPath // only Electron has it
  if (!resources) return undefined
  return [join(resources, 'mac-native-helpers', name), join(resources, name)].find(existsSync)
}

const mayBuild = (): boolean => !app.isPackaged || process.env.ROVUZE_ALLOW_RUNTIME_HELPER_BUILD === 'true'

const builtCopy = ({ name }: MacHelper): string => join(tmpdir(), name)

const findSource = ({ sourceFile }: MacHelper): string | undefined =>
  [join(import.meta.dirname, sourceFile), resolve('src/main', sourceFile)].find(existsSync)

function findUpToDateCopy(helper: MacHelper): string | undefined {
  const built = builtCopy(helper)
  const source = findSource(helper)
  if (!existsSync(built)) return undefined
  return !source || statSync(built).mtimeMs >= statSync(source).mtimeMs ? built : undefined
}

const logged = new Set<string>()

function log(kind: 'packaged' | 'runtime-compiled' | 'stand-in', { name }: MacHelper, path: string): string {
  const line = `[macNativeHelper] Using ${kind} helper: ${name} -> ${path}`
  if (!logged.has(line)) console.log(line)
  logged.add(line)
  return path
}

/** A helper that can run at once. */
function findReady(helper: MacHelper): string | null {
  const packaged = findPackaged(helper)
  if (packaged) return log('packaged', helper, packaged)
  if (!mayBuild()) {
    throw new Error(
      `Packaged macOS helper binary not found: ${helper.name}. Build the helpers before packaging the application.`,
    )
  }
  const standIn = findStandIn(helper.name)
  if (standIn) return log('stand-in', helper, standIn)
  const built = findUpToDateCopy(helper)
  return built ? log('runtime-compiled', helper, built) : null
}

async function compile(helper: MacHelper): Promise<string> {
  const source = findSource(helper)
  if (!source) throw new Error(`${helper.sourceFile} not found`)
  const cache = join(tmpdir(), 'rovuze-helper-module-cache')
  mkdirSync(cache, { recursive: true })
  const built = builtCopy(helper)
  const frameworks = helper.frameworks.flatMap((name) => ['-framework', name])
  await runHelperCommand('xcrun', ['swiftc', '-module-cache-path', cache, source, ...frameworks, '-o', built])
  return log('runtime-compiled', helper, built)
}

const compiling = new Map<string, Promise<string>>()

/** Two calls at the same time must not write the same program. */
function build(helper: MacHelper): Promise<string> {
  const running = compiling.get(helper.name) ?? compile(helper).finally(() => compiling.delete(helper.name))
  compiling.set(helper.name, running)
  return running
}

/** A path where the helper is there already: what must start before the shell ends can't wait. */
export const resolveMacHelper = (helper: MacHelper): string | Promise<string> =>
  findReady(helper) ?? build(helper)

export function isMacHelperAvailable(helper: MacHelper): boolean {
  if (findPackaged(helper)) return true
  if (!mayBuild()) return false
  return Boolean(findStandIn(helper.name) ?? findSource(helper)) || existsSync(builtCopy(helper))
}
