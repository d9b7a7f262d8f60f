/** The dialogs of the cloned voice, with the recorder and all reading texts, fetched when first drawn. */
import { loadDialog } from '@/kit/loadLater'

export const VoiceCloneFlowDialog = loadDialog(() => import('./VoiceCloneFlowDialog.vue'))
export const VoiceCloneResetDialog = loadDialog(() => import('./VoiceCloneResetDialog.vue'))
