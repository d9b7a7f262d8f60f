/** Picks the recording storage of the shell that the client runs in. */
import type {
  RecordingListStatus,
  RecordingScope,
  RecordingStorageBridge as DesktopStorage,
} from '@shared/desktop/recordings'
import { RECORDING_PLUGIN, type RecordingPlugin } from '@shared/phoneRecordings'
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE, phonePlugin } from '@/core/platform'
import { mobileRecordingStorageBridge } from './phone/adapter'
import type { RecordingStorageBridge } from './types'

/**
 * A phone qualifies only when one complete set is supported. Features from the Android and iOS
 * sets are not added together.
 */
const ANDROID_FEATURES = [
  NATIVE_FEATURE.RECORDING_PLAYBACK_SESSION,
  NATIVE_FEATURE.ANDROID_RECORDING_LIBRARY,
  NATIVE_FEATURE.ANDROID_RECORDING_STORAGE,
  NATIVE_FEATURE.ANDROID_RECORDING_AUTO_SAVE,
  NATIVE_FEATURE.ANDROID_RECORDING_CLEAR,
  NATIVE_FEATURE.ANDROID_RECORDING_PLAYBACK,
]
const IOS_FEATURES = [
  NATIVE_FEATURE.RECORDING_PLAYBACK_SESSION,
  NATIVE_FEATURE.IOS_RECORDING_LIBRARY,
  NATIVE_FEATURE.IOS_RECORDING_STORAGE,
  NATIVE_FEATURE.IOS_RECORDING_AUTO_SAVE,
  NATIVE_FEATURE.IOS_RECORDING_CLEAR,
  NATIVE_FEATURE.IOS_RECORDING_PLAYBACK,
  NATIVE_FEATURE.IOS_RECORDING_APP_AUDIO,
]
const DESKTOP_FEATURES = [
  NATIVE_FEATURE.DESKTOP_RECORDING_WAV_M4A,
  NATIVE_FEATURE.DESKTOP_RECORDING_LIBRARY,
  NATIVE_FEATURE.DESKTOP_RECORDING_STORAGE,
  NATIVE_FEATURE.DESKTOP_RECORDING_AUTO_SAVE,
  NATIVE_FEATURE.DESKTOP_RECORDING_CLEAR,
  NATIVE_FEATURE.DESKTOP_RECORDING_FOLDER,
]
/**
 * Functions that must exist at run time. `satisfies` checks the names against the desktop type,
 * but not that the list is complete: a new required member has to be added by hand.
 * `deleteReviewed` and `listWithStatus` are left out because they depend on a capability.
 */
const DESKTOP_MEMBERS = [
  'authorizeSession',
  'revokeSession',
  'onDeleteProgress',
  'onStopped',
  'takeStartNotice',
  'list',
  'delete',
  'export',
  'reveal',
  'playUrl',
  'revokePlayback',
  'peaks',
  'updateTitle',
  'taskEnded',
  'info',
  'setAutoSave',
  'openFolder',
  'clear',
  'begin',
  'append',
  'finish',
  'onFlushRequested',
] as const satisfies (keyof DesktopStorage)[]

/**
 * Supported features alone are not enough: without the registered plugin the answer is null.
 */
function phoneBridge(): RecordingStorageBridge | null {
  const plugin = phonePlugin<RecordingPlugin>(RECORDING_PLUGIN)
  if (!plugin) return null
  return mobileRecordingStorageBridge(plugin, {
    operations: isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_RECORDING_OPERATIONS),
    reviewedDelete: isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_RECORDING_REVIEWED_DELETE),
  })
}

function desktopBridge(): RecordingStorageBridge | null {
  const storage = desktopApi()?.recordingStorage
  // One missing function gives up the whole bridge, so callers never meet a half-equipped storage.
  if (!storage || !DESKTOP_MEMBERS.every((name) => typeof storage[name] === 'function')) return null
  const canReview = isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_RECORDING_REVIEWED_DELETE)
  const hasIndexStatus = isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_RECORDING_INDEX_STATUS)
  // The spread comes first so that the members after it win. An optional method becomes undefined
  // when its capability is off, even if the shell has the function.
  return {
    ...storage,
    deleteReviewed: canReview ? storage.deleteReviewed : undefined,
    listWithStatus: hasIndexStatus ? storage.listWithStatus : undefined,
    // The session is authorised before the recording begins, and the result goes along as the
    // fourth argument. If that fails, `storage.begin` is not called.
    begin: async (scope, taskId, metadata) =>
      storage.begin(scope, taskId, metadata, await storage.authorizeSession(scope)),
  }
}

/** Null where there are no local recordings. Keep the answer for as long as one operation lasts. */
export function recordingStorageBridge(): RecordingStorageBridge | null {
  const isPhone = [ANDROID_FEATURES, IOS_FEATURES].some((set) => set.every(isNativeFeatureSupported))
  if (isPhone) return phoneBridge()
  // Reached only when neither phone set is complete. A phone without its plugin has already
  // answered null and doesn't fall through to the desktop.
  return DESKTOP_FEATURES.every(isNativeFeatureSupported) ? desktopBridge() : null
}

/** An older shell doesn't count the index files that it can't read. */
export async function listRecordings(
  bridge: RecordingStorageBridge,
  scope: RecordingScope,
  retryInvalid = false,
): Promise<RecordingListStatus> {
  // `retryInvalid` has an effect only here. In the fallback a count of 0 means that nothing was
  // counted, not that every index file could be read.
  if (bridge.listWithStatus) return bridge.listWithStatus(scope, retryInvalid)
  return { rows: await bridge.list(scope), invalidIndexCount: 0 }
}
