/** The stage that this shell runs against, and the switch between stages in switchable builds. */
import { readFileSync, writeFileSync } from 'node:fs'
import type { BrowserWindow } from 'electron'
import { type BuildEnvironment, isSwitchable } from '@shared/desktop/buildSettings'
import type { RuntimeEnvStatus, RuntimeEnvSwitchResult, SwitchableStage } from '@shared/desktop/stage'
import { systemName } from '@shared/systemName'
import { shellVersionCode } from '@shared/desktop/shellVersion'
import {
  isSwitchableStage,
  nextSwitchStage,
  originOf,
  resolveAppUrl,
  stageOfAppUrl,
  withQuery,
} from './appUrl'

export const OVERRIDE_FILE = 'desktop-runtime-stage.override'

/**
 * The main window is given as a function, because it can come and go during the life of the stage
 * object.
 */
interface RuntimeStageOptions {
  environment: BuildEnvironment
  overrideFile: string
  mainWindow(): Pick<BrowserWindow, 'loadURL'> | null
}

export type RuntimeStage = ReturnType<typeof createRuntimeStage>

/**
 * Holds no stage in memory: the override file is the only state, and the address, origin and
 * status are all derived from it on demand.
 */
export function createRuntimeStage({ environment, overrideFile, mainWindow }: RuntimeStageOptions) {
  const switchEnabled = isSwitchable(environment)

  function readStageOverride(): SwitchableStage | null {
    // In a build that can't be switched the file is not even read, so a leftover override has no
    // effect.
    if (!switchEnabled) return null
    try {
      // Takes the first line only and trims it, so "test\r\n" gives "test"; an empty file gives no
      // valid stage and thus no override.
      const firstLine = readFileSync(overrideFile, 'utf8').split(/\r?\n/, 1)[0]!.trim()
      return isSwitchableStage(firstLine) ? firstLine : null
    } catch {
      return null // no such file: nothing is overridden
    }
  }

  /** Computed at every use, so that a switch counts at once for every later check. */
  const appUrl = (): string => resolveAppUrl(environment, readStageOverride())
  const appOrigin = (): string => new URL(appUrl()).origin

  function getRuntimeEnvStatus(): RuntimeEnvStatus {
    // Read once and used for all fields, so that the status stays consistent even if the file
    // changes meanwhile.
    const currentAppUrl = appUrl()
    const nextStage = switchEnabled ? nextSwitchStage(currentAppUrl) : null
    return {
      switchEnabled,
      currentStage: stageOfAppUrl(currentAppUrl),
      nextStage,
      currentAppUrl,
      nextAppUrl: nextStage && resolveAppUrl(environment, nextStage),
    }
  }

  async function switchRuntimeStage(stage: unknown): Promise<RuntimeEnvSwitchResult> {
    // Taken before the file is written, both for the log line and as the answer to a refused
    // switch.
    const before = getRuntimeEnvStatus()
    if (!switchEnabled || !isSwitchableStage(stage)) return { ok: false, status: before }
    // Must come before the next status is read, since that status is computed from this file. An
    // error in writing rejects the call and no page is loaded.
    writeFileSync(overrideFile, `${stage}\n`)
    const status = getRuntimeEnvStatus()
    const window = mainWindow()
    // The override is already stored at this point: the answer is not ok because nothing was
    // loaded, but its status shows the new stage, which the next window will use.
    if (!window) return { ok: false, status }
    const address = withQuery(status.currentAppUrl, { desktopEntryTs: Date.now() })
    console.log(`[runtime-env] ${before.currentStage} → ${status.currentStage}: ${address}`)
    // Success is reported only after the page has loaded. If loading fails the call rejects, while
    // the override stays in the file.
    await window.loadURL(address)
    return { ok: true, status }
  }

  return {
    environment,
    switchEnabled,
    appUrl,
    appOrigin,
    // Both sides are normalised to origins, so path and query play no part; an address that can't
    // be parsed gives null and is refused.
    isAppOrigin: (address: string): boolean => originOf(address) === appOrigin(),
    readStageOverride,
    getRuntimeEnvStatus,
    switchRuntimeStage,
  }
}

/** The address that the main window opens with: when, and by which shell. */
export const buildEntryUrl = (appUrl: string, now = Date.now()): string =>
  withQuery(appUrl, { desktopEntryTs: now, desktopShellVersion: shellVersionCode(systemName) })
