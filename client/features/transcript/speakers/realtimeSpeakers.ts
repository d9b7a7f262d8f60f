/**
 * Corrects who is speaking in the live task. What the user changes is shown once the service has taken it;
 * edits go out one after another, and neither they nor a late answer reach another task.
 */
import { computed, effectScope, reactive, ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { isAndroidApp } from '@/core/platform'
import { t } from '@/locales'
import type { TranscriptParagraph } from '@/realtime/results'
import {
  buildRealtimeSentenceRefs,
  canDeleteRealtimeSpeaker,
  canRenameRealtimeSpeaker,
  createRealtimeSpeakerMutationQueue,
  DEFAULT_REALTIME_SPEAKER_ID,
  isRealtimeParagraphEditable,
  isRealtimeParagraphInProgress,
  isRetryableRealtimeSpeakerLoadError,
  isValidSpeakerAlias,
  isValidSpeakerColor,
  isValidSpeakerId,
  isValidSpeakerOperationId,
  isValidSpeakerSentenceRefBatch,
  loadRealtimeSpeakerStateWithRetry,
  normalizeRealtimeSpeakerId,
  RealtimeSpeakerTaskChangedError,
} from '@/realtime/speakers'
import type { TaskId, useTransRecordStore } from '@/realtime/task'
import { createSpeakerOperationId, realtimeSpeakerApi, type SpeakerProfileChange } from './speakerApi'

type LiveTask = ReturnType<typeof useTransRecordStore>
type Paragraphs = readonly TranscriptParagraph[]

export type RealtimeSpeakers = ReturnType<typeof createRealtimeSpeakers>

const RELOAD_MS = 2000

/**
 * Keyed by the task object, so that all callers with the same task share one queue and one set of
 * pending edits.
 */
const controllers = new WeakMap<LiveTask, RealtimeSpeakers>()

/** All panels of a task share one, for as long as the client runs. */
export function useRealtimeSpeakers(task: LiveTask): RealtimeSpeakers {
  let controller = controllers.get(task)
  if (!controller) {
    // The scope is detached: otherwise the watchers would belong to the component that asked first
    // and stop when it is unmounted, while other panels still use the controller.
    controller = effectScope(true).run(() => createRealtimeSpeakers(task))!
    controllers.set(task, controller)
  }
  return controller
}

/**
 * The first sentence decides for the whole paragraph; one without sentences belongs to the default
 * speaker.
 */
export const resolveParagraphSpeaker = (
  task: Pick<LiveTask, 'resolveRealtimeSentenceSpeaker'>,
  { sentences: [first] }: TranscriptParagraph,
): string => (first ? task.resolveRealtimeSentenceSpeaker(first) : DEFAULT_REALTIME_SPEAKER_ID)

function createRealtimeSpeakers(task: LiveTask) {
  const pendingOperationIds = reactive(new Set<string>())
  const stateLoading = ref(false)
  const stateLoadFailed = ref(false)
  /** By what an edit was made from. A new number tells its host that the choice shown there didn't hold. */
  const selectionRevisions = reactive(new Map<string, number>())
  const unsavedNames = reactive(new Map<string, string>())
  // The queue gets a function and not an id, so it can compare an edit's task with the one that is
  // current at that moment.
  const queue = createRealtimeSpeakerMutationQueue(() => task.currentTaskId)
  const loads = createLatest()
  let reloadTimer: ReturnType<typeof setTimeout> | undefined

  // Outside the Android app this holds for every task; inside it, only for tasks with diarization
  // switched on.
  const isAllowed = computed(() => !isAndroidApp() || task.activeDiarizationEnabled === true)
  const isOpen = computed(() => task.taskStatus === 'running' || task.taskStatus === 'paused')

  // Reads the stored changes into the task. Beginning a load makes any earlier one outdated, even
  // when this call returns at once for want of a task, so a late answer can't fill a task that has
  // been left.
  async function loadState(taskId: TaskId | null | undefined): Promise<void> {
    const isNewest = loads.begin()
    clearTimeout(reloadTimer)
    if (taskId === null || taskId === undefined || !isAllowed.value) {
      stateLoading.value = false
      stateLoadFailed.value = false
      return
    }
    // Turns null once a newer load has begun or reading is no longer allowed. The comparison with
    // `taskId` then fails just as it does after a change of task.
    const getCurrentTaskId = (): TaskId | null => (isNewest() && isAllowed.value ? task.currentTaskId : null)
    stateLoading.value = true
    try {
      // Edits under way finish first, so that what is read already contains them.
      await task.waitForRealtimeSpeakerOperations()
      const load = (): ReturnType<typeof realtimeSpeakerApi.getState> => realtimeSpeakerApi.getState(taskId)
      task.setRealtimeSpeakerState(
        await loadRealtimeSpeakerStateWithRetry({ taskId, getCurrentTaskId, load }),
      )
      stateLoadFailed.value = false
    } catch (error) {
      // An outdated load ends without a toast or a reload; the newer one reports for itself.
      if (error instanceof RealtimeSpeakerTaskChangedError) return
      console.warn('[RealtimeSpeaker] failed to load state', error)
      if (getCurrentTaskId() === taskId) onLoadFailed(taskId, isRetryableRealtimeSpeakerLoadError(error))
    } finally {
      // An older load that ends late must not clear the flag, or paragraphs would become editable
      // while the newer one is still reading.
      if (isNewest()) stateLoading.value = false
    }
  }

  function onLoadFailed(taskId: TaskId, mayRetry: boolean): void {
    // A long outage is told once, not every two seconds.
    if (!mayRetry) toast.error(t('speaker.loadChangesFailed'))
    else if (!stateLoadFailed.value) toast.error(t('speaker.loadChangesRetrying'))
    // Set after the check above, which needs the old value to tell the first failure from a
    // repeated one. It stays set until a load succeeds or there is nothing to load, and blocks
    // editing meanwhile.
    stateLoadFailed.value = true
    if (mayRetry) reloadTimer = setTimeout(() => void loadState(taskId), RELOAD_MS)
  }

  /** Its host draws the choice anew, as it stands. */
  function takeBack(selectionKey: string): void {
    selectionRevisions.set(selectionKey, getSpeakerSelectionRevision(selectionKey) + 1)
  }

  /** Failures show their own toast and leave the task as it is. */
  async function edit<T>(
    what: string,
    selectionKey: string,
    send: (taskId: TaskId, operationId: string) => Promise<T>,
    apply: (answer: T) => void,
  ): Promise<void> {
    // Kept from before the first wait: the queue and the failure path both compare it with the
    // task that is current later on.
    const taskId = task.currentTaskId
    const operationId = createSpeakerOperationId()
    if (taskId === null || !isValidSpeakerOperationId(operationId)) return
    if (!isOpen.value) {
      toast.warning(t('utils.request.operationFailed'))
      return takeBack(selectionKey)
    }
    pendingOperationIds.add(operationId)
    try {
      // The edit has to be registered before `loadState` is called, because that load waits for
      // registered operations and so reads the state after this change.
      const edited = task.trackRealtimeSpeakerOperation(
        queue.run(taskId, () => send(taskId, operationId), apply),
      )
      // What is being read just now may be from before the change.
      if (stateLoading.value) void loadState(taskId)
      await edited
    } catch (error) {
      // After a change of task the choice on screen belongs to another task and is left alone.
      if (task.currentTaskId === taskId) takeBack(selectionKey)
      console.warn(`[RealtimeSpeaker] failed to ${what}`, error)
    } finally {
      pendingOperationIds.delete(operationId)
    }
  }

  const getSpeakerSelectionRevision = (key: string): number => selectionRevisions.get(key) ?? 0

  async function updateProfile(
    id: string,
    change: SpeakerProfileChange,
    selectionKey: string,
  ): Promise<void> {
    const speakerId = normalizeRealtimeSpeakerId(id)
    const alias = change.alias?.trim()
    const { color } = change
    // At least one of name and colour is needed, and each is checked only if given. A name of
    // spaces is trimmed to '' and refused, while a colour alone skips the question whether the
    // speaker can be renamed.
    const isValid =
      isValidSpeakerId(speakerId) &&
      (alias !== undefined || color !== undefined) &&
      (alias === undefined || (canRenameRealtimeSpeaker(speakerId) && isValidSpeakerAlias(alias))) &&
      (color === undefined || isValidSpeakerColor(color))
    // Returns without a toast or a new revision, so hosts get no sign of an invalid change.
    if (!isValid) return
    const changed = {
      speakerId,
      ...(alias !== undefined && { alias }),
      ...(color !== undefined && { color }),
    }
    // Noted before sending, so that the name survives a refusal and also a task that isn't open.
    if (alias !== undefined) unsavedNames.set(speakerId, alias)
    await edit(
      'update profile',
      selectionKey,
      (taskId) => realtimeSpeakerApi.updateSpeaker(taskId, changed),
      (profile) => {
        // If a newer name was entered while this one was travelling, that one stays. With a colour
        // alone `alias` is undefined, so a waiting name isn't touched either.
        if (unsavedNames.get(speakerId) === alias) unsavedNames.delete(speakerId)
        task.upsertRealtimeSpeakerProfile(profile)
      },
    )
  }

  async function updateParagraphSpeaker({ id, sentences }: TranscriptParagraph, to: string): Promise<void> {
    const speakerId = normalizeRealtimeSpeakerId(to)
    const refs = buildRealtimeSentenceRefs(sentences)
    // Moving sentences to a deleted speaker would add that speaker to the task again when the
    // answer is applied.
    const isGone = task.deletedRealtimeSpeakerIds.includes(speakerId)
    if (!isValidSpeakerId(speakerId) || isGone || !isValidSpeakerSentenceRefBatch(refs)) return
    // The paragraph's own id is the selection key. This is the one edit that also sends its
    // operation id to the service.
    await edit(
      'update paragraph speaker',
      id,
      (taskId, operationId) =>
        realtimeSpeakerApi.updateParagraphSpeaker(taskId, { speakerId, sentences: refs, operationId }),
      (overrides) => {
        // The target may be new to the task, so it is added before sentences point to it.
        task.upsertSpeaker(speakerId)
        task.setRealtimeSentenceSpeakerOverrides(overrides)
      },
    )
  }

  async function deleteSpeaker(id: string, selectionKey: string): Promise<void> {
    const speakerId = normalizeRealtimeSpeakerId(id)
    if (!canDeleteRealtimeSpeaker(speakerId)) return
    await edit(
      'delete speaker',
      selectionKey,
      (taskId) => realtimeSpeakerApi.deleteSpeaker(taskId, speakerId),
      () => task.markRealtimeSpeakerDeleted(speakerId),
    )
  }

  const describe = ({ id, sentences }: TranscriptParagraph, paragraphs: Paragraphs) => ({
    sentences,
    isLastParagraph: paragraphs.at(-1)?.id === id,
  })

  // Ids such as '2' occur in one task after another, so a name left over would be offered for
  // somebody else.
  watch(
    () => task.currentTaskId,
    () => unsavedNames.clear(),
  )
  // The conditions are folded into one id or null. Going from running to paused keeps the id and
  // loads nothing; a reconnect passes through null and so reads the state anew afterwards.
  watch(
    () => (isAllowed.value && isOpen.value && !task.isAutoReconnecting ? task.currentTaskId : null),
    (taskId) => void loadState(taskId),
    { immediate: true },
  )

  return {
    pendingOperationIds,
    stateLoading,
    stateLoadFailed,
    /** By speaker: new names that the service hasn't taken, ready for another try. */
    unsavedNames,
    loadState,
    updateProfile,
    updateParagraphSpeaker,
    deleteSpeaker,
    getSpeakerSelectionRevision,
    isParagraphInProgress: (paragraph: TranscriptParagraph, paragraphs: Paragraphs): boolean =>
      isRealtimeParagraphInProgress(describe(paragraph, paragraphs)),
    // Until the stored changes have been read, an edit could be made from a speaker that is no
    // longer the right one.
    isParagraphEditable: (paragraph: TranscriptParagraph, paragraphs: Paragraphs): boolean =>
      !stateLoading.value &&
      !stateLoadFailed.value &&
      isRealtimeParagraphEditable(describe(paragraph, paragraphs)),
    resolveParagraphSpeaker: (paragraph: TranscriptParagraph): string =>
      resolveParagraphSpeaker(task, paragraph),
  }
}
