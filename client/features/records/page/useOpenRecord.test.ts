import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { BusinessError } from '@/core/http'
import { sharedRecordApi } from '../api/sharedRecordApi'
import { sharedLocator } from '../stores/titles'
import { useOpenRecord } from './useOpenRecord'

afterEach(() => vi.restoreAllMocks())

it.each([
  [new BusinessError('gone', { businessCode: 404 }), 'speechShare.sharedRecordUnavailable'],
  [
    Object.assign(new Error('Network Error'), { code: 'ERR_NETWORK' }),
    'utils.request.networkConnectionError',
  ],
])(
  'blames the host for a shared record that is missing only on the service’s word (%s)',
  async (error, key) => {
    setActivePinia(createPinia())
    vi.spyOn(console, 'error').mockReturnValue()
    vi.spyOn(sharedRecordApi, 'getSharedRecord').mockRejectedValue(error)
    const scope = effectScope()
    const record = scope.run(useOpenRecord)!
    await record.open(sharedLocator(3))
    expect(record.sharedFailure.value).toBe(key)
    scope.stop()
  },
)
