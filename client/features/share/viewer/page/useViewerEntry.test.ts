import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { useVersionStore } from '@/core/versions'
import { usePhoneModeStore } from '@/features/call'
import { openStores } from '../../testing/stores'
import type { SpeechShareViewer } from '../useSpeechShareViewer'
import { useViewerEntry } from './useViewerEntry'

it('offers the languages although the shell does not say what it can do', async () => {
  openStores()
  fakeService(ok())
  const token = tokenOf({ id: 7, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: '7', region: 'global' })
  vi.spyOn(useVersionStore(), 'initVersionInfo').mockRejectedValue(new Error('platform_unknown'))
  const viewer = { reset() {}, loadPublicSession: async () => true } as unknown as SpeechShareViewer
  const scope = effectScope()
  onTestFinished(() => scope.stop())

  const { phase } = scope.run(() => useViewerEntry({ viewer, shareCode: ref('ROOM'), goHome() {} }))!
  await expect.poll(() => phase.value).toBe('choosing')
})

it('sends the host of a call back to it', () => {
  openStores()
  fakeService(ok())
  vi.spyOn(usePhoneModeStore(), 'isBusy', 'get').mockReturnValue(true)
  const viewer = { reset() {} } as SpeechShareViewer
  const goHome = vi.fn()
  const scope = effectScope()
  onTestFinished(() => scope.stop())

  scope.run(() => useViewerEntry({ viewer, shareCode: ref('ROOM'), goHome }))
  expect(goHome).toHaveBeenCalledOnce()
})
