/*
 * Runs the real start-up once, with requests failing, and then checks what it leaves behind:
 * connected ports, a removed draft and a working echo warning. The tests share the stores and
 * connections that `beforeAll` sets up. Ports are found by searching the source text, so a new one
 * is covered without being listed here.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { useAudioStreamStore } from '@/audio'
import { runDeferredSetup } from '@/core/deferredSetup'
import { request } from '@/core/http'
import { unconnectedMembers } from '@/core/port'
import { ensureSpeechLoaded } from '@/features/speech'
import { checkEchoRiskWarning } from '@/kit'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { connectPhoneAudio } from '@/realtime/phone/connect'
import { useTransRecordStore } from '@/realtime/task'
import { installAll } from './install'

const sources = import.meta.glob<string>(['../**/*.ts', '!**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * Without `eager` each entry is a function that loads its module, so only files that define a port
 * are imported for the check.
 */
const modules = import.meta.glob<Record<string, object>>(['../**/*.ts', '!**/*.test.ts'])

/** A port's name when nothing of it is connected, else `port.member` for each member that is left. */
async function findUnconnected(): Promise<string[]> {
  const found: string[] = []
  for (const [path, source] of Object.entries(sources)) {
    for (const [, name = ''] of source.matchAll(/const (\w+)[^=\n]*=\s*definePort\b/g)) {
      const port = (await modules[path]!())[name]
      if (!port) throw new Error(`${path} doesn't export ${name}, so nobody can connect it`)
      const left = unconnectedMembers(port)!
      const isUntouched = left.length === Object.keys(port).length
      // Of a port `p` with members `a` and `b`, this adds `p` if both are left, `p.b` if only `b`
      // is, and nothing if none is.
      found.push(...(isUntouched ? [name] : left.map((member) => `${name}.${member}`)))
    }
  }
  return found
}

/** What only one kind of shell has is connected there. */
function visitShells(): void {
  for (const platform of ['ios', 'android']) {
    vi.stubGlobal('Capacitor', { isNativePlatform: () => true, getPlatform: () => platform, Plugins: {} })
    connectPhoneAudio()
  }
  vi.unstubAllGlobals()
}

const FORGOTTEN_DRAFT = 'rovuze_draft|global:7|record:7|x'

beforeAll(async () => {
  // Has to be stored before `runDeferredSetup`, whose job for old drafts is what the third test
  // checks.
  localStorage.setItem(FORGOTTEN_DRAFT, '{"a": {"from": "", "to": "typed long ago", "at": 0}}')
  vi.spyOn(request, 'request').mockRejectedValue(new Error('offline'))
  const pinia = createPinia()
  createApp({}).use(pinia)
  setActivePinia(pinia)
  // Stands only while the installers run, and is gone before the deferred jobs start.
  vi.stubGlobal('desktopAPI', { recordingStorage: {} })
  installAll()
  vi.unstubAllGlobals()
  await runDeferredSetup()
  await ensureSpeechLoaded()
})

it('leaves no port at its defaults', async () => {
  visitShells()
  expect(await findUnconnected()).toEqual([])
})

it('connects ports in files that say when they run', () => {
  const connecting = Object.keys(sources).filter((path) => sources[path]!.includes('connectPort('))
  // Goes by file name: `install.ts`, `connect.ts` and whatever lies under a `testing` folder may
  // connect ports.
  expect(connecting.filter((path) => !/\/(install|connect)\.ts$|\/testing\//.test(path))).toEqual([])
})

it('removes drafts that nobody came back for, whoever is signed in', () => {
  expect(localStorage.getItem(FORGOTTEN_DRAFT)).toBeNull()
})

it('warns of an echo when both panels speak while the computer sound is captured', () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  const task = useTransRecordStore()
  task.setLocalTranslationMode('pair')
  for (const panel of [0, 1] as const) task.getTtsSound(panel).setTtsOptions({ enabled: true })
  checkEchoRiskWarning(t)
  // Two speaking panels alone are no reason to warn; the captured computer sound has to come on
  // top.
  expect(warning).not.toHaveBeenCalled()

  const audio = useAudioStreamStore()
  // While the argument is built, the spied getter still passes through to the real one, so the
  // copy differs from the true state in `systemEnabled` alone.
  vi.spyOn(audio, 'getAudioState', 'get').mockReturnValue({ ...audio.getAudioState, systemEnabled: true })
  checkEchoRiskWarning(t)
  expect(warning).toHaveBeenCalledExactlyOnceWith(t('audioControl.echoWarning'))
})
