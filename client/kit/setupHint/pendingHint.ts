import { ref } from 'vue'

/** The steps by which an organisation is set up. */
export type EnterpriseSetupTask =
  | 'inviteAndSubscribe'
  | 'switchWorkspace'
  | 'setupKnowledgeBase'
  | 'firstTask'
  | 'viewUsage'

export interface SetupDestinationHintRequest {
  task: EnterpriseSetupTask
  /** The organisation that is being set up. */
  accountId: string | number
  /** Full path of the page on which the step is done. */
  path: string
  key: number
}

/** The control that the user has been sent to, until the hint at it has gone. */
export const pendingSetupDestinationHint = ref<SetupDestinationHintRequest | null>(null)

let lastKey = 0

export function showSetupDestinationHint(
  task: EnterpriseSetupTask,
  accountId: string | number,
  path: string,
): void {
  lastKey += 1
  pendingSetupDestinationHint.value = { task, accountId, path, key: lastKey }
}
