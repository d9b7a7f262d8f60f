/**
 * The assistant's switch and the user's context. They are edited in place and saved when the editor closes. A draft
 * keeps the context until the service has it.
 */
import { onScopeDispose, reactive, ref, toRef, watch } from 'vue'
import { plainTimers } from '@shared/util/timers'
import { type Draft, openDraft } from '@/core/drafts'
import { isRefusal, type ServiceCallOptions } from '@/core/http'
import { watchLineReturn } from '@/core/socket'
import { aiConfigApi, type AiConfigChanges, type AiConfigRecord } from '../api/aiConfigApi'

type Settings = Pick<AiConfigRecord, 'isActivated' | 'context'>
type Field = keyof Settings

const DEFAULTS: Settings = { isActivated: true, context: '' }
const FIELDS: Field[] = ['isActivated', 'context']
const SAVE_AGAIN_MS = 15_000
/** Nobody asked for it now, so its failure must not cost a running meeting its sign-in. */
const AUXILIARY: ServiceCallOptions = { auxiliaryRequest: true }

/** `user` names the signed-in account. */
export function createPersonalSettings(user: () => string | null) {
  const settings = reactive({ ...DEFAULTS })
  /** What was last read or sent. A field whose save failed is unknown, and so counts as changed. */
  let stored: Partial<Settings> = { ...DEFAULTS }
  let isRead = false
  /** A read that was under way by then doesn't know of it. */
  let savedSinceRead: AiConfigChanges = {}
  let lastSave: Promise<unknown> = Promise.resolve()
  let draft: Draft | undefined
  /** What the service had when the user began to edit the context. */
  let seenContext = DEFAULTS.context
  /** What it may have instead: the answer to this save was lost. */
  let sentContext: string | null = null
  const isKnown = (context: string): boolean => context === seenContext || context === sentContext
  /** What has been written since, elsewhere, into a context that is being edited here too. */
  const newerContext = ref<string | null>(null)
  /** Since when there are changes that the service lacks, although somebody has closed the editor on them. */
  const unsavedSince = ref<number | null>(null)
  let stopWaiting = (): void => {}

  /** What differs from the record, which other windows and devices change too. */
  function edits(): Partial<Settings> {
    const changed = FIELDS.filter((field) => settings[field] !== stored[field])
    return Object.fromEntries(changed.map((field) => [field, settings[field]]))
  }
  /** Two texts wait until the user has chosen one. */
  function unsavedChanges(): AiConfigChanges {
    const { context, ...others } = edits()
    return context === undefined || newerContext.value !== null ? others : { ...others, context }
  }
  const hasUnsavedSettings = (): boolean => Object.keys(unsavedChanges()).length > 0

  function settle(): void {
    stopWaiting()
    unsavedSince.value = null
  }
  onScopeDispose(settle)

  /** After a while, or as soon as a lost line may be back. */
  function saveAgainLater(): void {
    stopWaiting()
    const saveAgain = (): void => void saveAiConfigToServer(AUXILIARY)
    const stops = [plainTimers.after(SAVE_AGAIN_MS, saveAgain), watchLineReturn(saveAgain)]
    stopWaiting = () => stops.forEach((stop) => stop())
  }

  /** Before a read, so that its answer knows of what was saved so far. */
  async function whenSaved(): Promise<void> {
    let awaited: Promise<unknown>
    do {
      awaited = lastSave
      await awaited
    } while (awaited !== lastSave)
    savedSinceRead = {}
  }

  function keepDraft(): void {
    const { context } = settings
    draft?.keep(context === seenContext ? {} : { context: { from: seenContext, to: context } })
  }
  // At once: the session may end before anything else runs.
  watch(() => settings.context, keepDraft, { flush: 'sync' })

  function seeContext(context: string): void {
    seenContext = context
    sentContext = null
    newerContext.value = null
    keepDraft()
  }

  /** For the user who has just signed in: what they typed before may never have reached the service. */
  function resume(): void {
    draft = openDraft('assistant')
    const left = draft.earlier?.changes.context
    if (!left) return
    seenContext = left.from
    delete stored.context
    settings.context = left.to
    unsavedSince.value = draft.earlier?.changedAt ?? null
    // The record that is about to be read saves it sooner, if there is a line.
    saveAgainLater()
  }

  /** What the user has changed and not yet saved stays. */
  function adopt({ isActivated, context }: Settings): void {
    const unsaved = edits()
    const isResumed = !isRead && Boolean(draft?.earlier)
    stored = { isActivated, context, ...savedSinceRead }
    Object.assign(settings, stored, unsaved)
    isRead = true
    if (!('context' in savedSinceRead)) {
      const isDisputed = !isKnown(context) && 'context' in unsaved && context !== settings.context
      if (isDisputed) newerContext.value = context
      else seeContext(context)
    }
    if (!hasUnsavedSettings()) settle()
    else if (isResumed) void saveAiConfigToServer()
  }

  /** It was saved elsewhere in this window just now, so it knows of every save before. */
  function adoptSaved(record: Settings): void {
    savedSinceRead = {}
    adopt(record)
  }

  function decideContext(choice: 'own' | 'newer'): void {
    if (newerContext.value === null) return
    if (choice === 'newer') settings.context = newerContext.value
    seeContext(newerContext.value)
  }

  /**
   * Whether nobody else has written another context since the user began. Otherwise they have to choose first. Of a
   * page that is gone before the answer, the draft is saved with the next start.
   */
  async function mayReplaceContext(own: string | undefined, how?: ServiceCallOptions): Promise<boolean> {
    if (own === undefined) return true
    const owner = user()
    const { context } = await aiConfigApi.getUserAiConfig(how)
    if (owner !== user() || isKnown(context) || context === own) return true
    stored.context = context
    delete savedSinceRead.context
    newerContext.value = context
    return false
  }

  async function send(
    owner: string,
    { context, ...others }: AiConfigChanges,
    how?: ServiceCallOptions,
  ): Promise<boolean> {
    if (owner !== user()) return false
    const changes = context === undefined ? others : { ...others, context }
    try {
      const isFree = await mayReplaceContext(context, how)
      if (owner !== user()) return false
      if (isFree && context !== undefined) sentContext = context
      if (isFree || Object.keys(others).length > 0) await aiConfigApi.patch(isFree ? changes : others, how)
      if (owner !== user()) return isFree
      if (isFree && context !== undefined) seeContext(context)
      // The save before this one may have failed.
      if (FIELDS.every((field) => field in stored)) settle()
      return isFree
    } catch (error) {
      console.warn('[AiConfig] The settings were not saved:', error)
      if (owner !== user()) return false
      for (const field of FIELDS) {
        if (!(field in changes)) continue
        delete stored[field]
        delete savedSinceRead[field]
      }
      unsavedSince.value ??= Date.now()
      if (!isRefusal(error)) saveAgainLater()
      return false
    }
  }

  async function saveAiConfigToServer(how?: ServiceCallOptions): Promise<boolean> {
    const owner = user()
    if (owner === null) return false
    stopWaiting()
    if (!hasUnsavedSettings()) return true
    const changes = unsavedChanges()
    Object.assign(stored, changes)
    Object.assign(savedSinceRead, changes)
    const save = lastSave.then(() => send(owner, changes, how))
    lastSave = save
    return save
  }

  function reset(): void {
    // First, so that it keeps what the end of the session takes off the screen.
    draft = undefined
    Object.assign(settings, DEFAULTS)
    stored = { ...DEFAULTS }
    seeContext(DEFAULTS.context)
    savedSinceRead = {}
    isRead = false
    settle()
  }

  return {
    adopt,
    adoptSaved,
    whenSaved,
    resume,
    reset,
    isRead: () => isRead,
    exposed: {
      aiAssistantEnabled: toRef(settings, 'isActivated'),
      context: toRef(settings, 'context'),
      newerContext,
      unsavedSince,
      decideContext,
      hasUnsavedSettings,
      saveAiConfigToServer,
    },
  }
}
