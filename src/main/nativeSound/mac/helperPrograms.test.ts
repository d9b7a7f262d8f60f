import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { resolveMacHelper, VOICE_MIC_HELPER } from './helperPrograms'

const { app, runHelperCommand } = vi.hoisted(() => ({
  app: { isPackaged: false },
  runHelperCommand: vi.fn(async () => ({ stdout: '', stderr: '' })),
}))
vi.mock('electron', () => ({ app }))
vi.mock('../helpers/runHelperCommand', () => ({ runHelperCommand }))

const NAME = VOICE_MIC_HELPER.name
const SOURCE = join('src/main', VOICE_MIC_HELPER.sourceFile)

let folder: string
const place = (path: string, modifiedAt: number): string => {
  const file = join(folder, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, '')
  utimesSync(file, modifiedAt, modifiedAt)
  return file
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'rovuze-helpers-'))
  vi.stubEnv('TMPDIR', folder).stubEnv('TEMP', folder)
  vi.spyOn(process, 'cwd').mockReturnValue(folder)
  Object.assign(process, { resourcesPath: join(folder, 'resources') })
  vi.spyOn(console, 'log').mockReturnValue()
  runHelperCommand.mockClear()
  app.isPackaged = false
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  Reflect.deleteProperty(process, 'resourcesPath')
  rmSync(folder, { recursive: true })
})

it('takes the helper that came with the application, whatever else is there', () => {
  const packaged = place(`resources/mac-native-helpers/${NAME}`, 1)
  place(NAME, 3)
  place(SOURCE, 2)
  expect(resolveMacHelper(VOICE_MIC_HELPER)).toBe(packaged)
})

it('builds in a development tree what is not there or older than its source', async () => {
  await expect(resolveMacHelper(VOICE_MIC_HELPER)).rejects.toThrow('macVoiceMicHelper.swift not found')

  const source = place(SOURCE, 2)
  const built = place(NAME, 2)
  expect(resolveMacHelper(VOICE_MIC_HELPER)).toBe(built)
  place(NAME, 1)
  await Promise.all([resolveMacHelper(VOICE_MIC_HELPER), resolveMacHelper(VOICE_MIC_HELPER)])
  const cache = join(folder, 'rovuze-helper-module-cache')
  const frameworks = ['-framework', 'AVFoundation', '-framework', 'Foundation']
  const compilation = ['swiftc', '-module-cache-path', cache, source, ...frameworks, '-o', built]
  expect(runHelperCommand.mock.calls).toEqual([['xcrun', compilation]])
})

it('runs nothing in an installed application that did not come with it, unless told to', () => {
  app.isPackaged = true
  const built = place(NAME, 1)
  expect(() => resolveMacHelper(VOICE_MIC_HELPER)).toThrow(`Packaged macOS helper binary not found: ${NAME}`)
  vi.stubEnv('ROVUZE_ALLOW_RUNTIME_HELPER_BUILD', 'true')
  expect(resolveMacHelper(VOICE_MIC_HELPER)).toBe(built)
})
