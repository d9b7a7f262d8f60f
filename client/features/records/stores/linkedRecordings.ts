import type { LinkedRecordings } from './changes'
import type { RecordOwner } from './owner'

export function useLinkedRecordings(_owner: RecordOwner): LinkedRecordings {
  return { retitle: () => {}, prepareCleanup: () => () => {} }
}
