/** The dialogs of the cloned voice, with the recorder and all reading texts, fetched when first drawn. */
import { loadLater } from '@/kit/loadLater'

export const VoiceCloneFlowDialog = loadLater(() => import('./VoiceCloneFlowDialog.vue'))
export const VoiceCloneResetDialog = loadLater(() => import('./VoiceCloneResetDialog.vue'))
