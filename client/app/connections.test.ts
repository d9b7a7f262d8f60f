/*
 * Installs the whole client with failing requests and checks what its areas have connected. The
 * first test searches the client's sources for port definitions, imports the modules that hold one
 * and compares what is left unconnected with `UNCONNECTED`. This works in both directions: a port
 * that nobody connects fails, and so does a listed one that has been connected since. Both tests
 * share the start-up in `beforeAll`, and with it the stores.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { useAudioStreamStore } from '@/audio'
import { runDeferredSetup } from '@/core/deferredSetup'
import { request } from '@/core/http'
import { unconnectedMembers } from '@/core/port'
import { checkEchoRiskWarning } from '@/kit'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { installAll } from './connections'

/** Ports, or single members, that a started browser client leaves at their defaults, and why. */
const UNCONNECTED: Record<string, string> = {
  nativeChunkTracePort: 'while a trial is traced, in a shell that keeps traces',
  localRecordingsPort: 'shells only',
  'speechPort.createTtsSound': 'until speech is switched on',
  phoneAudioPort: 'phones only',
  phoneFailurePort: 'phones only',
  phoneTaskAudioPort: 'phones only',
  settingsPort: 'while open: the settings dialog',
}

const sources = import.meta.glob<string>(['../**/*.ts', '!**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * Loaders for the same paths as `sources`, so the search imports only modules in which it found a
 * port.
 */
const modules = import.meta.glob<Record<string, object>>(['../**/*.ts', '!**/*.test.ts'])

/** A port's name when nothing of it is connected, else `port.member` for each member that is left. */
async function findUnconnected(): Promise<string[]> {
  const found: string[] = []
  for (const [path, source] of Object.entries(sources)) {
    // Finds `const floatingWindowPort = definePort`, also with a type before the equals sign. Name
    // and equals sign must share a line.
    for (const [, name = ''] of source.matchAll(/const (\w+)[^=\n]*=\s*definePort\b/g)) {
      const port = (await modules[path]!())[name]
      if (!port) throw new Error(`${path} doesn't export ${name}, so nobody can connect it`)
      const left = unconnectedMembers(port)!
      // With both members of `floatingWindowPort` left, the port's name alone is reported; with
      // one left, `floatingWindowPort.settingsDialog`.
      const isUntouched = left.length === Object.keys(port).length
      found.push(...(isUntouched ? [name] : left.map((member) => `${name}.${member}`)))
    }
  }
  return found
}

beforeAll(async () => {
  vi.spyOn(request, 'request').mockRejectedValue(new Error('offline'))
  const pinia = createPinia()
  createApp({}).use(pinia)
  setActivePinia(pinia)
  installAll()
  await runDeferredSetup()
})

it('connects every port except those that are listed with a reason', async () => {
  expect((await findUnconnected()).toSorted()).toEqual(Object.keys(UNCONNECTED).toSorted())
})

it('warns of an echo when both panels speak while the computer sound is captured', () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  const task = useTransRecordStore()
  task.setLocalTranslationMode('pair')
  for (const panel of [0, 1] as const) task.getTtsSound(panel).setTtsOptions({ enabled: true })
  checkEchoRiskWarning(t)
  // Both panels speak, but the computer sound isn't captured yet.
  expect(warning).not.toHaveBeenCalled()

  const audio = useAudioStreamStore()
  // The spread still reads the real state, because the spy passes calls through until its return
  // value is set.
  vi.spyOn(audio, 'getAudioState', 'get').mockReturnValue({ ...audio.getAudioState, systemEnabled: true })
  checkEchoRiskWarning(t)
  expect(warning).toHaveBeenCalledExactlyOnceWith(t('audioControl.echoWarning'))
})
