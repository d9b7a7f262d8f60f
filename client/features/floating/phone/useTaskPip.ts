/*
 * Binds the phone's picture to the task and to the stored look of the subtitles. Their values are
 * handed over as getters and a computed, so the sync sees later changes, and entries are read only
 * while the task is starting or running. News of the app or the picture comes back through the
 * callback, which has speech playback recovered.
 */
import { useUserConfigStore } from '@/core/deviceSettings'
import { isApp, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { useTransRecordStore } from '@/realtime/task'
import { useTaskEntries } from '../useTaskEntries'
import { subscribeToPipLifecycle, syncNativePipState } from './nativePip'
import { useNativeTranscriptStateSync } from './useNativeTranscriptStateSync'

/** Feeds the phone's picture-in-picture with this client's task, and wakes speech when the user is back. */
export function useTaskPip(): void {
  const task = useTransRecordStore()
  const userConfig = useUserConfigStore()
  const settings = () => userConfig.config.global.pip

  useNativeTranscriptStateSync({
    translationActive: () => task.taskStatus === 'starting' || task.taskStatus === 'running',
    autoEnterEnabled: () => settings().autoEnter,
    textDisplayMode: () => settings().textDisplayMode,
    fontSizeSp: () => settings().fontSize,
    entries: useTaskEntries(() => isNativeFeatureSupported(NATIVE_FEATURE.IOS_PIP_SPEAKER_LABELS)),
    enabled: () => isNativeFeatureSupported(NATIVE_FEATURE.IOS_PIP),
    nativeApp: isApp(),
    syncState: syncNativePipState,
    subscribeToPipLifecycle,
    onPlaybackEnvironmentChanged(change) {
      // `did_stop` alone is not enough: with `appActive` false the user is not back yet.
      const isBack =
        change.type === 'app_state' ? change.isActive : change.phase === 'did_stop' && change.appActive
      if (isBack) task.recoverAllTtsPlayback()
    },
  })
}
