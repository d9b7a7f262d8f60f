/** The local recordings of an account that is being deleted: nobody could play or delete them afterwards. */
import { removeLocalText } from '@/core/platform'
import { getCurrentApiBaseUrl } from '@/core/region'
import { recordingStorageBridge } from '../bridge/bridge'
import { useLocalRecordingsStore } from '../store'
import { ownerKey } from './owner'

/** Those of whoever is signed in now, also after the sign-out. Null where there is no library. */
export function accountRecordings() {
  const bridge = recordingStorageBridge()
  if (!bridge) return null
  const { scope, capture } = useLocalRecordingsStore()
  if (!scope) return null
  const inAnyWorkspace = ownerKey({ ...scope, environment: getCurrentApiBaseUrl(), workspaceId: '' })
  return {
    exist: async (): Promise<boolean> => (await bridge.list(scope)).length > 0,
    async remove(): Promise<void> {
      // What is still being recorded would stay.
      await capture.finish()
      await bridge.clear(scope)
      // Their titles, and notes of what was still to be deleted. Last, since the list writes them anew.
      const keys = Object.keys(localStorage).filter((key) => key.includes(`:${inAnyWorkspace}`))
      keys.forEach(removeLocalText)
    },
  }
}
