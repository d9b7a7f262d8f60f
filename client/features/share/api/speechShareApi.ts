/** The calls of a presenter and of a viewer. Those about finished records are the records library's. */
import { getLatestResumable } from '@shared/service/realtime'
import * as calls from '@shared/service/share'
import { callService } from '@/core/http'
import { isSpeechShareReleaseEnabled, rejectReleaseDisabled } from '@/realtime/catalogue'
import { ownerRequestConfig } from '@/realtime/launch'
import type { TaskId } from '@/realtime/task'

const SILENT = { showError: false }
const SUMMARY_TIMEOUT_MS = 180_000

/** With the release switch off, a question finds nothing and anything else is refused. */
const read = async <Answer>(call: () => Promise<Answer>): Promise<Answer | null> =>
  isSpeechShareReleaseEnabled() ? call() : null
const act = async <Answer>(call: () => Promise<Answer>): Promise<Answer> =>
  isSpeechShareReleaseEnabled() ? call() : rejectReleaseDisabled()

/** Every call to an owner is signed, so `ownerRequestConfig` refuses any base that isn't the service's. */
const atOwner = (base: string) => ownerRequestConfig(base, false)

export const speechShareApi = {
  getLatestResumable: (clientInstanceId: string, signal: AbortSignal) =>
    read(() => callService(getLatestResumable, { query: { clientInstanceId } }, { ...SILENT, signal })),
  finalizeTask: (id: TaskId) => act(() => callService(calls.finalizeTask, { path: { id }, body: {} })),

  createOrGetSession: (body: { taskId: TaskId }, ownerBase: string) =>
    act(() => callService(calls.createOrGetSession, { body }, ownerRequestConfig(ownerBase, true))),
  /** Without a base it is a side request to the client's own, which never touches the sign-in. */
  getCurrentSession: (ownerBase?: string) =>
    read(() => {
      const options = ownerBase === undefined ? { ...SILENT, auxiliaryRequest: true } : atOwner(ownerBase)
      return callService(calls.getCurrentSession, {}, options)
    }),
  closeCurrentSession: (ownerBase: string) =>
    read(() => callService(calls.closeCurrentSession, {}, atOwner(ownerBase))),

  resolvePublicSession: (code: string, signal?: AbortSignal) =>
    read(() => callService(calls.resolvePublicSession, { path: { code } }, { ...SILENT, signal })),
  joinPublicSession: (code: string, ownerBase: string, signal?: AbortSignal) =>
    act(() => {
      const options = { ...atOwner(ownerBase), signal }
      return callService(calls.joinPublicSession, { path: { code }, body: {} }, options)
    }),
  getPublicSession: (code: string, ownerBase?: string, signal?: AbortSignal) =>
    read(() => {
      const options = { ...(ownerBase === undefined ? SILENT : atOwner(ownerBase)), signal }
      return callService(calls.getPublicSession, { path: { code } }, options)
    }),

  getHostSummaryLanguages: async (id: TaskId) =>
    (await read(() => callService(calls.getHostSummaryLanguages, { path: { id } }, SILENT))) ?? [],
  generateHostSummaries: (id: TaskId) =>
    act(() =>
      callService(
        calls.generateHostSummaries,
        { path: { id }, body: {} },
        { ...SILENT, timeout: SUMMARY_TIMEOUT_MS },
      ),
    ),
}
