/*
 * Checks which web address a build opens, how a stored override changes it, and how harness mode
 * reads its settings. Stage tests build a real runtime stage over a temporary folder, so the
 * override passes through an actual file, while the main window is a stub that records the loaded
 * addresses. Harness tests steer the code through environment variables alone. Folder, recorded
 * calls and variables are reset around each test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { BuildEnvironment } from '@shared/desktop/buildSettings'
import { stageOfAppUrl } from './appUrl'
import { appendHarnessFlag, getHarnessConfig, readHarnessAudioFile } from './harness'
import { buildEntryUrl, createRuntimeStage, OVERRIDE_FILE } from './runtimeStage'

let folder: string
const loadURL = vi.fn<(address: string) => Promise<void>>(async () => undefined)
/**
 * The window is handed over as a function, so the stage asks for it when it reloads and not when
 * it is created.
 */
const stageOf = (environment: BuildEnvironment) =>
  createRuntimeStage({
    environment,
    overrideFile: join(folder, OVERRIDE_FILE),
    mainWindow: () => ({ loadURL }),
  })

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'rovuze-stage-'))
  loadURL.mockClear()
})
afterEach(() => {
  // Without `force` this throws if the folder is already gone, so a test must leave it in place.
  rmSync(folder, { recursive: true })
  vi.unstubAllEnvs()
})

describe('the application address', () => {
  // The override counts in development, dev and test-like switching only: production ignores
  // `test`, and test-global and pre-cn ignore `dev`. Of the text ` test \r\nrest` the first line
  // is taken and trimmed, which gives `test`. The unknown word `prod` falls back to the stage of
  // the build.
  it.each<[BuildEnvironment, string | null, string, string]>([
    ['development', null, 'http://127.0.0.1:8000', 'local'],
    ['development', 'dev', 'https://app-dev.rovuze.example', 'dev'],
    ['dev', ' test \r\nrest', 'https://app-test.rovuze.example', 'test'],
    ['dev', 'prod', 'https://app-dev.rovuze.example', 'dev'],
    ['test', null, 'https://app-test.rovuze.example', 'test'],
    ['test-global', 'dev', 'https://app-test.rovuze.example/global', 'test'],
    ['pre-cn', 'dev', 'https://app-pre-cn.rovuze.example', 'pre-cn'],
    ['pre-global', null, 'https://app-pre.rovuze.example', 'pre-global'],
    ['production', 'test', 'https://app.rovuze.example', 'production'],
  ])('of a %s build with the override %j is %s', (environment, override, address, stage) => {
    if (override !== null) writeFileSync(join(folder, OVERRIDE_FILE), override)
    const { appUrl, isAppOrigin } = stageOf(environment)
    // The stage is derived back from the address, so both directions of the mapping must agree.
    expect([appUrl(), stageOfAppUrl(appUrl())]).toEqual([address, stage])
    expect([isAppOrigin(`${address}/cn/home?x=1`), isAppOrigin('about:blank')]).toEqual([true, false])
  })

  it('carries the entry time and the version of the shell', () => {
    // The old entry time 1 is replaced by 1234 and not added a second time.
    expect(buildEntryUrl('https://app.rovuze.example/global?desktopEntryTs=1', 1234)).toBe(
      'https://app.rovuze.example/global?desktopEntryTs=1234&desktopShellVersion=300000',
    )
  })
})

describe('switching the stage', () => {
  it('reloads the main window at the other stage, which counts from then on', async () => {
    vi.spyOn(console, 'log').mockReturnValue()
    const stage = stageOf('dev')
    expect(stage.getRuntimeEnvStatus()).toMatchObject({
      switchEnabled: true,
      currentStage: 'dev',
      nextStage: 'test',
    })
    const { ok, status } = await stage.switchRuntimeStage('test')
    expect({ ok, ...status }).toMatchObject({ ok: true, currentStage: 'test', nextStage: 'dev' })
    // The choice is written to the override file, from which a later stage object can read it.
    expect(readFileSync(join(folder, OVERRIDE_FILE), 'utf8')).toBe('test\n')
    // The entry time differs in each run, so only its digits are matched; the end anchor allows no
    // further parameter.
    expect(loadURL.mock.calls[0]![0]).toMatch(/^https:\/\/app-test\.rovuze\.example\/\?desktopEntryTs=\d+$/)
    expect(stage.appOrigin()).toBe('https://app-test.rovuze.example')
  })

  it.each<[BuildEnvironment, unknown]>([
    ['production', 'test'],
    ['dev', 'production'],
  ])('is refused in a %s build for %s', async (environment, wanted) => {
    const stage = stageOf(environment)
    // Taken before the attempt, so that a refusal can be shown to change nothing.
    const before = stage.getRuntimeEnvStatus()
    expect(await stage.switchRuntimeStage(wanted)).toEqual({ ok: false, status: before })
    expect(loadURL).not.toHaveBeenCalled()
    expect(stage.getRuntimeEnvStatus()).toEqual(before)
  })
})

describe('harness mode', () => {
  it('offers the prepared sound, and only when it is on', async () => {
    const file = join(folder, 'voice.flac')
    writeFileSync(file, 'sound')
    vi.stubEnv('WEB_DESKTOP_HARNESS_AUDIO_FILE', file)
    // While the mode is off, even a configured file is reported as absent.
    expect(getHarnessConfig()).toEqual({ enabled: false, audioFileConfigured: false, audioFileName: null })
    expect(await readHarnessAudioFile()).toBeNull()
    expect(appendHarnessFlag('https://a.example/')).toBe('https://a.example/')

    // The variable takes effect between two calls, so the configuration must not be cached when
    // the module loads.
    vi.stubEnv('HARNESS_MODE', 'true')
    expect(getHarnessConfig()).toEqual({
      enabled: true,
      audioFileConfigured: true,
      audioFileName: 'voice.flac',
    })
    expect(await readHarnessAudioFile()).toMatchObject({ fileName: 'voice.flac', mimeType: 'audio/wav' })
    expect(appendHarnessFlag('https://a.example/?t=1')).toBe('https://a.example/?t=1&harness=1')
  })
})
