/**
 * Where the native programs and modules lie that come with the shell. Only a shell that runs unpackaged
 * also looks into its development tree: an installed one would run whatever lies in the working directory.
 */
import { accessSync, constants, existsSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { app } from 'electron'
import { isMac, isWindows, systemName } from '@shared/systemName'
import { shellVersionName } from '@shared/desktop/shellVersion'

interface PartPlaces {
  /** The installed application's folder for resources; none in a development tree. */
  resources: string | undefined
  developmentTree: string | null
}

const places = (): PartPlaces => ({
  resources: process.resourcesPath,
  developmentTree: app.isPackaged ? null : process.cwd(),
})

/** The shell was told to be on another system, whose native programs can't run on this machine. */
export const isSystemPlayed = systemName !== process.platform

function standInsOf(tree: string, name: string): string[] {
  const file = name.endsWith('.node') ? join('modules', name.replace(/node$/, 'cjs')) : join('programs', name)
  return isSystemPlayed ? [resolve(tree, 'local', 'helpers', file)] : []
}

/** The script that takes the place of a native program of a system that is only played. */
export function findStandIn(name: string, { developmentTree: tree } = places()): string | null {
  return (tree && standInsOf(tree, name).find(existsSync)) || null
}

interface Candidate {
  kind: 'packaged' | 'dev-built'
  path: string
}

function find(packaged: (string | undefined)[], devBuilt: (string | undefined)[]): Candidate | null {
  const candidates = [
    ...packaged.map((path) => ({ kind: 'packaged' as const, path })),
    ...devBuilt.map((path) => ({ kind: 'dev-built' as const, path })),
  ]
  return candidates.find((one): one is Candidate => one.path !== undefined && existsSync(one.path)) ?? null
}

export function findWindowsHelper(name: string, { resources, developmentTree: tree } = places()) {
  const folder = 'win-native-helpers'
  return find(
    resources ? [join(resources, folder, name), join(resources, name)] : [],
    tree
      ? [
          resolve(tree, 'release', shellVersionName(systemName), folder, name),
          resolve(tree, 'desktop-build', folder, name),
          ...standInsOf(tree, name),
        ]
      : [],
  )
}

export function findMacModule(name: string, { resources, developmentTree: tree } = places()): string | null {
  const folder = 'mac-native-modules'
  const found = find(
    resources ? [join(resources, folder, name)] : [],
    tree
      ? [
          resolve(tree, 'release', shellVersionName(systemName), folder, name),
          resolve(tree, 'desktop-build', folder, name),
          ...standInsOf(tree, name),
        ]
      : [],
  )
  return found?.path ?? null
}

/** A script is run by the shell's own program, and need not be executable itself. */
function isRunnable(path: string): boolean {
  try {
    accessSync(path, path.endsWith('.mjs') ? constants.R_OK : constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false // not there, or not for us
  }
}

/** The program that turns recorded sound into M4A files: a native one, else ours, which is built with the shell. */
export function findRecordingHelper({ resources, developmentTree: tree } = places()): string | null {
  const folder = isWindows ? 'win-native-helpers' : 'mac-native-helpers'
  const names = [isWindows ? 'recording-m4a.exe' : 'recording-m4a', 'recording-m4a.mjs']
  const folders = [
    ...(resources ? [join(resources, folder)] : []),
    ...(tree
      ? [
          resolve(tree, 'release', shellVersionName(systemName), folder),
          join(import.meta.dirname, 'native-helpers'),
        ]
      : []),
  ]
  return folders.flatMap((one) => names.map((name) => join(one, name))).find(isRunnable) ?? null
}

export const isWindowsHelperAvailable = (name: string): boolean =>
  isWindows && findWindowsHelper(name) !== null

export const isMacModuleAvailable = (name: string): boolean => isMac && findMacModule(name) !== null

const logged = new Set<string>()

export function resolveWindowsHelper(name: string): string {
  if (!isWindows) throw new Error('Windows native helper is only available on Windows')
  const found = findWindowsHelper(name)
  if (!found) {
    throw new Error(`Windows helper binary not found: ${name}. Build the Windows native helpers first.`)
  }
  const line = `[windowsNativeHelper] Using ${found.kind} helper: ${name} -> ${found.path}`
  if (!logged.has(line)) console.log(line)
  logged.add(line)
  return found.path
}
