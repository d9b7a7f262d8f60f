/** The speech controls for other areas, fetched when first drawn. */
import { loadLater } from '@/kit/loadLater'

/** For `loadLater`, so that a caller of the first screen can leave this whole area for later. */
export const loadTtsConfigDialog = async () => (await import('./TtsConfigDialog.vue')).default
export const VoiceList = loadLater(() => import('./VoiceList.vue'))
export const TtsLocalPlaybackControls = loadLater(() => import('../controls/TtsLocalPlaybackControls.vue'))
