/** Calls about the speakers of a live task. */
import { request } from '@/core/http'
import type {
  RealtimeSpeakerProfile,
  RealtimeSpeakerState,
  SentenceRef,
  SentenceSpeakerOverride,
} from '@/realtime/speakers'
import type { TaskId } from '@/realtime/task'

export interface SpeakerProfileChange {
  readonly alias?: string
  readonly color?: string
}

export interface ParagraphSpeakerChange {
  readonly speakerId: string
  readonly sentences: readonly SentenceRef[]
  readonly operationId: string
}

const pathOf = (taskId: TaskId): string => `/trans_task/${encodeURIComponent(taskId)}/realtime`

export const realtimeSpeakerApi = {
  getState: (taskId: TaskId): Promise<RealtimeSpeakerState> =>
    request.get(`${pathOf(taskId)}/speakers`, { showError: false }),
  updateSpeaker: (
    taskId: TaskId,
    change: SpeakerProfileChange & { readonly speakerId: string },
  ): Promise<RealtimeSpeakerProfile> => request.patch(`${pathOf(taskId)}/speaker`, change),
  updateParagraphSpeaker: (
    taskId: TaskId,
    change: ParagraphSpeakerChange,
  ): Promise<SentenceSpeakerOverride[]> => request.patch(`${pathOf(taskId)}/paragraph/speaker`, change),
  /** The id is free text. */
  deleteSpeaker: (taskId: TaskId, speakerId: string): Promise<unknown> =>
    request.delete(`${pathOf(taskId)}/speaker/${encodeURIComponent(speakerId)}`),
}

/** Pages without a secure address have no random ids of their own. */
export const createSpeakerOperationId = (): string =>
  globalThis.crypto?.randomUUID?.() ?? `speaker-${Date.now()}-${Math.random().toString(16).slice(2)}`
