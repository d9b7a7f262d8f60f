/** A share as its presenter sees it, and as a viewer does. */
import type { SpeechSharePublicSession, SpeechShareSession } from '../../../src/shared/service/share'
import { PARAGRAPH_POLICY } from '../live/paragraphPolicy'
import { allGrants } from '../records/grants'
import type { World } from '../world'
import { viewersOf } from './audience'
import { type Share, suspensionEnd, updateStatus } from './shares'

const FREE_VIEWERS = 3
const VIEWERS_A_TIER = 50

export const ownerEndpoints = (base: string) => ({
  apiBaseUrl: `${base}/api`,
  wsBaseUrl: base.replace(/^http/, 'ws'),
})

/**
 * Asking for these fields isn't a mere read: `updateStatus` may suspend the share or end it,
 * together with its task. A task that is gone gives no language pairs.
 */
function commonFields(world: World, share: Share) {
  return {
    shareCode: share.code,
    status: updateStatus(world, share),
    langPairs: world.tasks.get(share.taskId)?.start.transLangList ?? [],
    viewerCount: viewersOf(world, share.taskId).length,
    viewerPeak: share.viewerPeak,
  }
}

export function hostSession(world: World, share: Share, base: string): SpeechShareSession {
  const fields = commonFields(world, share)
  // Up to three viewers cost nothing extra. Beyond that each started fifty counts, and those three
  // are included: a peak of 4 gives 1, a peak of 51 gives 2.
  const participants = share.viewerPeak > FREE_VIEWERS ? Math.ceil(share.viewerPeak / VIEWERS_A_TIER) : 0
  // At least one language is charged, even without pairs. A peak of 4 with two pairs makes a
  // billing multiplier of 1 + 2 = 3.
  const languages = Math.max(1, fields.langPairs.length)
  return {
    ...fields,
    ...ownerEndpoints(base),
    hostTaskId: share.taskId,
    ...(fields.status === 'suspended' && { expiresAt: suspensionEnd(world, share) }),
    participantMultiplier: participants,
    languageMultiplier: languages,
    billingMultiplier: participants + languages,
  }
}

export function publicSession(world: World, share: Share, userId: string): SpeechSharePublicSession {
  // Must come before the grants and the close reason are read, because this look may be the one
  // that ends the share and sets both.
  const fields = commonFields(world, share)
  const task = world.tasks.get(share.taskId)
  const { byId, withdrawnTaskIds } = allGrants(world)
  // A grant is shown only once the share is closed, not while it is finalizing, and a withdrawn
  // task hides it even if one was recorded.
  const grant =
    task && fields.status === 'closed' && !withdrawnTaskIds.has(task.id)
      ? [...byId.values()].find((one) => one.taskId === task.id && one.userId === userId)
      : undefined
  return {
    ...fields,
    closeReason: share.closeReason,
    diarizationEnabled: task?.diarizationEnabled ?? false,
    elapsedTime: task?.elapsedSeconds,
    sharedBy: task && world.users.get(task.owner.userId)?.nickname,
    canViewRecords: grant !== undefined,
    recordGrantId: grant?.grantId,
    paragraphSegmentationPolicy: PARAGRAPH_POLICY,
  }
}
