/** Calls about the speakers of a live task. */
import type { BodyOf } from '@shared/service/contract'
import * as calls from '@shared/service/speakers'
import { callService } from '@/core/http'
import type { TaskId } from '@/realtime/task'

type SpeakerChange = BodyOf<typeof calls.updateSpeaker>
/**
 * The id is left out because `updateProfile` adds it itself, once normalized.
 */
export type SpeakerProfileChange = Omit<SpeakerChange, 'speakerId'>
export type ParagraphSpeakerChange = BodyOf<typeof calls.updateParagraphSpeaker>

export const realtimeSpeakerApi = {
  // Errors stay silent here because `loadState` repeats the call and shows its own toasts;
  // otherwise each failed attempt could announce itself.
  getState: (id: TaskId) => callService(calls.getSpeakers, { path: { id } }, { showError: false }),
  updateSpeaker: (id: TaskId, body: SpeakerChange) =>
    callService(calls.updateSpeaker, { path: { id }, body }),
  updateParagraphSpeaker: (id: TaskId, body: ParagraphSpeakerChange) =>
    callService(calls.updateParagraphSpeaker, { path: { id }, body }),
  // The speaker is named in the path, whereas the other two changes carry it in the body.
  deleteSpeaker: (id: TaskId, speakerId: string) =>
    callService(calls.deleteSpeaker, { path: { id, speakerId } }),
}

/** Pages without a secure address have no random ids of their own. */
export const createSpeakerOperationId = (): string =>
  globalThis.crypto?.randomUUID?.() ?? `speaker-${Date.now()}-${Math.random().toString(16).slice(2)}`
