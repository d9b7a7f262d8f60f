/** The keyword that the service has just learned, until the user or the countdown gives a verdict. */
import { ref, shallowRef } from 'vue'
import type { KeywordAssistantSnapshot, LearnedKeyword } from '@shared/service/assistant'
import { createLatest } from '@shared/util/latest'
import type { TaskId } from '@/realtime/task'
import { aiConfigApi, type AiConfigRecord, type KeywordEntry } from '../api/aiConfigApi'

/**
 * Only time that nothing holds up counts towards it, so the wait by the clock may be longer.
 */
const KEEP_AFTER_MS = 8000
const TICK_MS = 100
const REMEMBERED_VERDICTS = 64

export interface PendingKeywordOptions {
  taskId(): TaskId | null
  isRunning(): boolean
  isConnected(): boolean
  isLearningOn(): boolean
  onTick(): void
  onAnswer(record: AiConfigRecord): void
}

function sendVerdict(taskId: TaskId, event: LearnedKeyword, entry: KeywordEntry | undefined, undo: boolean) {
  // Without an entry the verdict is a plain keep or undo. With one it is an edit, and `undo` isn't
  // looked at.
  if (!entry) return aiConfigApi.finish(taskId, event.eventId, undo)
  const { hotWord, targetWord } = entry
  const original = event.originalHotWord ?? event.keyword.hotWord
  return aiConfigApi.edit(original, { hotWord, targetWord }, taskId, event.eventId)
}

/**
 * Looks after one keyword at a time: `setPending` starts the ticker, `tick` spends the countdown,
 * `save` sends the verdict and `settle` clears the keyword. An answer takes effect only through
 * `onAnswer`, whose receiver must pass the snapshot on to `receive`; otherwise the keyword stays
 * pending and counts as failed.
 */
export function createPendingKeyword(options: PendingKeywordOptions) {
  const pending = shallowRef<LearnedKeyword>()
  const editing = ref(false)
  const busy = ref(false)
  const failed = ref(false)
  const finished = new Set<string>()
  const holders = new Set<string>()
  const verdicts = createLatest()
  let remainingMs = 0
  let lastTick = 0
  let ticker: ReturnType<typeof setInterval> | undefined

  function tick(): void {
    const elapsedMs = Date.now() - lastTick
    // The mark moves on even while the countdown is held, so held time is never charged later.
    // Elapsed time comes from the clock because timers may run late.
    lastTick += elapsedMs
    options.onTick()
    if (editing.value || busy.value || failed.value || holders.size > 0) return
    if (!options.isRunning() || !options.isConnected()) return
    remainingMs -= elapsedMs
    if (remainingMs <= 0) void save()
  }

  // Lets go of every hold but leaves `remainingMs` alone: after 5000 ms spent, 3000 are still to
  // run.
  function resumeCountdown(): void {
    editing.value = false
    failed.value = false
    holders.clear()
    lastTick = Date.now()
  }

  function setPending(event: LearnedKeyword | undefined): void {
    pending.value = event
    remainingMs = KEEP_AFTER_MS
    resumeCountdown()
    // The old ticker must stop first, or it would run on with nothing left to clear it by.
    clearInterval(ticker)
    if (event) ticker = setInterval(tick, TICK_MS)
  }

  function settle(eventId: string): void {
    finished.add(eventId)
    // A `Set` keeps the order of insertion, so its first element is the oldest.
    const [oldest] = finished
    if (oldest !== undefined && finished.size > REMEMBERED_VERDICTS) finished.delete(oldest)
    if (pending.value?.eventId === eventId) setPending(undefined)
  }

  /** True when the snapshot brought a new keyword. */
  function receive({ addedEvent: event }: KeywordAssistantSnapshot): boolean {
    if (event && event.status !== 'pending') settle(event.eventId)
    // A late snapshot may still call a judged keyword pending; its remembered id keeps it from
    // coming back.
    if (!event || finished.has(event.eventId)) return false
    const isNew = event.eventId !== pending.value?.eventId
    // A repeat of the same event neither restarts the countdown nor closes the editor.
    if (isNew) setPending(event)
    if (!options.isLearningOn()) keepUnlessEditing()
    return isNew
  }

  /** With an entry an edit, else keep or undo. True when the service confirms that verdict. */
  async function save(entry?: KeywordEntry, undo = false): Promise<boolean> {
    const event = pending.value
    const taskId = options.taskId()
    if (!event || busy.value || taskId === null) return false
    const isCurrent = verdicts.hold()
    busy.value = true
    failed.value = false
    const record = await sendVerdict(taskId, event, entry, undo).catch((error: unknown) => {
      console.warn('[KeywordAssistant] The verdict was not saved:', error)
    })
    // After a reset the answer no longer counts. `busy` is left alone too, since it may belong to
    // a newer request by now.
    if (!isCurrent()) return false
    // Has to come before `failed` is worked out, because it may settle the event and clear
    // `pending`.
    if (record) options.onAnswer(record)
    busy.value = false
    // Also after an answer that settles nothing: the spent countdown would send again at every tick.
    failed.value = pending.value?.eventId === event.eventId
    return record?.assistantState?.addedEvent?.status === (entry ? 'edited' : undo ? 'undone' : 'kept')
  }

  function keepUnlessEditing(): void {
    if (!editing.value) void save()
  }

  function openEditor(): void {
    if (busy.value || !pending.value) return
    editing.value = true
    failed.value = false
  }

  function cancelEditor(): void {
    if (busy.value || !editing.value) return
    resumeCountdown()
    // Makes up for a keep that `keepUnlessEditing` held back while the editor was open.
    if (!options.isRunning() || !options.isLearningOn()) void save()
  }

  /** The countdown stands still while anybody holds it. */
  function pause(holder: string, isHeld: boolean): void {
    if (isHeld) holders.add(holder)
    else holders.delete(holder)
    lastTick = Date.now()
  }

  function reset(): void {
    verdicts.cancel()
    setPending(undefined)
    busy.value = false
    finished.clear()
  }

  return {
    receive,
    keepUnlessEditing,
    reset,
    exposed: {
      pending,
      editing,
      busy,
      failed,
      save,
      finish: (undo = false) => save(undefined, undo),
      openEditor,
      cancelEditor,
      pause,
    },
  }
}
