/** The presentation in the desktop's floating window and in the phone's small picture. */
import { computed, onScopeDispose, type Ref, watch } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { isApp, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import {
  type PlaybackEnvironmentChange,
  registerViewerPipSource,
  subscribeToPipLifecycle,
  syncNativePipState,
  useNativeTranscriptStateSync,
} from '@/features/floating'
import { type ChineseScript, createPipEntriesBuilder, type TranscriptSource } from '@/features/transcript'
import type { SpeechShareViewer } from '../useSpeechShareViewer'

const SPEAKER_LABELS = [
  NATIVE_FEATURE.IOS_PIP_SPEAKER_LABELS,
  NATIVE_FEATURE.DESKTOP_MAC_PIP_SPEAKER_LABELS,
  NATIVE_FEATURE.DESKTOP_WINDOWS_PIP_SPEAKER_LABELS,
]

export interface ViewerPipOptions {
  viewer: SpeechShareViewer
  source: TranscriptSource
  isLive: Readonly<Ref<boolean>>
  chineseScript(): ChineseScript | null
}

/** Whether speech has to be taken up again, and whether the viewer is there to be told of a failure. */
function recoveryAfter(change: PlaybackEnvironmentChange): 'told' | 'quiet' | null {
  // A return to the foreground is 'told'. A move to the background is 'quiet', but null where the
  // shell reports the small picture's lifecycle, because did_start then asks for the recovery
  // itself.
  if (change.type === 'app_state') {
    if (change.isActive) return 'told'
    return isNativeFeatureSupported(NATIVE_FEATURE.IOS_PIP_LIFECYCLE_EVENTS) ? null : 'quiet'
  }
  if (change.phase === 'did_start') return 'quiet'
  // Closing the small picture counts only with the app in front; other phases ask for nothing.
  return change.phase === 'did_stop' && change.appActive ? 'told' : null
}

export function useViewerPip({ viewer, source, isLive, chineseScript }: ViewerPipOptions): void {
  const userConfig = useUserConfigStore()
  const build = createPipEntriesBuilder()
  const paragraphIdMap = new Map<string, string>()

  // The builder and the id map carry state from one run to the next, so neither may outlive the
  // list it was made from. Only a replaced list triggers this, not a change inside it. The sync
  // flush empties them before anything can read `entries` with the new list; a later flush could
  // mix old paragraphs into it.
  watch(
    () => source.sentenceList,
    () => {
      build.reset()
      paragraphIdMap.clear()
    },
    { flush: 'sync' },
  )
  // One computed feeds both the registered source and the native sync, so the two show the same
  // paragraphs. It uses the selected language alone, and speaker labels need one of the listed
  // features as well as the viewer's own setting.
  const entries = computed(
    () =>
      build({
        sentenceList: source.sentenceList,
        paragraphIdMap,
        segmentationMode: source.transcriptSegmentationMode,
        segmentationPolicy: source.paragraphSegmentationPolicy,
        chineseScriptOverride: chineseScript(),
        targetLangs: [viewer.selectedTargetLang.value],
        diarizationEnabled: viewer.viewerSpeakerLabelsEnabled.value,
        speakerLabelsEnabled: SPEAKER_LABELS.some((feature) => isNativeFeatureSupported(feature)),
        speakers: viewer.viewerSpeakers.value,
        resolveSpeakerId: ({ speaker }) => speaker,
      }).entries,
  )

  // Registering returns its own undo, which runs when the scope ends.
  onScopeDispose(registerViewerPipSource({ active: isLive, entries }))
  useNativeTranscriptStateSync({
    translationActive: isLive,
    // Getters, so that a setting changed during the visit is read afresh.
    autoEnterEnabled: () => userConfig.config.global.pip.autoEnter,
    textDisplayMode: () => userConfig.config.global.pip.textDisplayMode,
    fontSizeSp: () => userConfig.config.global.pip.fontSize,
    entries,
    enabled: () => isNativeFeatureSupported(NATIVE_FEATURE.IOS_PIP),
    nativeApp: isApp(),
    syncState: syncNativePipState,
    subscribeToPipLifecycle,
    onPlaybackEnvironmentChanged(change) {
      const recovery = recoveryAfter(change)
      // The flag is true only for 'told'; a null recovery leaves playback alone.
      if (recovery) void viewer.recoverViewerTtsPlayback(recovery === 'told')
    },
  })
}
