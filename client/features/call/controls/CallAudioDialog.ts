import { loadDialog } from '@/kit/loadLater'

/** The choice of microphone and speaker. A guest's form does not wait for it. */
export const CallAudioDialog = loadDialog(() => import('@/audio/dialog/AudioSourceDialog.vue'))
