/**
 * The assistant's switch and the user's context. They are edited in place and saved when the editor closes. What
 * couldn't be saved stays for the next task and the next save, and the context also as a draft.
 */
import { reactive, ref, shallowRef, toRef, watch } from 'vue'
import { type Draft, openDraft } from '@/core/drafts'
import { aiConfigApi, type AiConfigRecord } from '../api/aiConfigApi'

type Settings = Pick<AiConfigRecord, 'isActivated' | 'context'>

const DEFAULTS: Settings = { isActivated: true, context: '' }

/** The fields that are no longer as they were `before`. */
const changesSince = (before: Settings, { isActivated, context }: Settings): Partial<Settings> => ({
  ...(isActivated !== before.isActivated && { isActivated }),
  ...(context !== before.context && { context }),
})

/** `user` names the signed-in account. */
export function createPersonalSettings(user: () => string | null) {
  const settings = reactive({ ...DEFAULTS })
  /** What the service had when it last answered. */
  const seen = shallowRef(DEFAULTS)
  /** What it may have instead: the answer to a save can be lost. */
  let sentContext: string | undefined
  /** What has been written elsewhere into a context that is being edited here too. */
  const newerContext = ref<string | null>(null)
  let draft: Draft | undefined
  let lastSave: Promise<unknown> = Promise.resolve()

  // At once: the session may end before anything else runs.
  watch(
    [() => settings.context, seen],
    ([to, { context: from }]) => draft?.keep(to === from ? {} : { context: { from, to } }),
    { flush: 'sync' },
  )

  /** For the user who has just signed in: what they typed before may never have reached the service. */
  function resume(): void {
    draft = openDraft('assistant')
    const left = draft.earlier?.changes.context
    if (!left) return
    settings.context = left.to
    seen.value = { ...DEFAULTS, context: left.from }
  }

  /** What the user has changed and not yet saved stays. */
  function adopt({ isActivated, context }: Settings): void {
    const own = changesSince(seen.value, settings)
    // A text that holds all of the other's words may replace it.
    const isKnown = context === seen.value.context || context === sentContext
    const isDisputed = !isKnown && own.context?.includes(context) === false
    newerContext.value = isDisputed ? context : null
    seen.value = { isActivated, context: isDisputed ? seen.value.context : context }
    Object.assign(settings, { ...seen.value, ...own })
  }

  /** For a read that begins now: its answer may not know of what is saved meanwhile. */
  function expectRecord(): (record: Settings) => void {
    const before = seen.value
    return (record) => adopt({ ...record, ...changesSince(before, seen.value) })
  }

  function decideContext(choice: 'own' | 'newer'): void {
    if (newerContext.value === null) return
    if (choice === 'newer') settings.context = newerContext.value
    seen.value = { ...seen.value, context: newerContext.value }
    newerContext.value = null
  }

  /** Two texts wait until the user has chosen one. */
  function unsavedChanges(): Partial<Settings> {
    const changes = changesSince(seen.value, settings)
    if (newerContext.value !== null) delete changes.context
    return changes
  }

  async function save(owner: string | null): Promise<boolean> {
    const isGone = (): boolean => owner === null || owner !== user()
    if (!isGone() && 'context' in unsavedChanges()) {
      const record = await aiConfigApi.getUserAiConfig()
      // Somebody may have written another one since.
      if (!isGone()) adopt(record)
    }
    if (isGone()) return false
    const changes = unsavedChanges()
    sentContext = changes.context ?? sentContext
    if (Object.keys(changes).length > 0) await aiConfigApi.patch(changes)
    if ('context' in changes) sentContext = undefined
    if (!isGone()) seen.value = { ...seen.value, ...changes }
    return newerContext.value === null
  }

  function saveAiConfigToServer(): Promise<boolean> {
    const owner = user()
    const result = lastSave
      .then(() => save(owner))
      .catch((error: unknown) => {
        console.warn('[AiConfig] The settings were not saved:', error)
        return false
      })
    lastSave = result
    return result
  }

  function reset(): void {
    // First, so that it keeps what the end of the session takes off the screen.
    draft = undefined
    seen.value = DEFAULTS
    sentContext = undefined
    newerContext.value = null
    Object.assign(settings, DEFAULTS)
  }

  return {
    adopt,
    expectRecord,
    resume,
    reset,
    exposed: {
      aiAssistantEnabled: toRef(settings, 'isActivated'),
      context: toRef(settings, 'context'),
      newerContext,
      decideContext,
      saveAiConfigToServer,
    },
  }
}
