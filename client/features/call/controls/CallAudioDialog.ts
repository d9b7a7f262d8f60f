import { loadLater } from '@/kit/loadLater'

/** The choice of microphone and speaker. A guest's form does not wait for it. */
export const CallAudioDialog = loadLater(() => import('@/audio/dialog/AudioSourceDialog.vue'))
