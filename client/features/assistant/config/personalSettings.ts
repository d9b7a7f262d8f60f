/** The assistant's switch and the user's context. They are edited in place and saved when the editor closes. */
import { reactive, toRef } from 'vue'
import { aiConfigApi, type AiConfigChanges, type AiConfigRecord } from '../api/aiConfigApi'

type Settings = Pick<AiConfigRecord, 'isActivated' | 'context'>
type Field = keyof Settings

const DEFAULTS: Settings = { isActivated: true, context: '' }
const FIELDS: Field[] = ['isActivated', 'context']

/** `user` names the signed-in account. */
export function createPersonalSettings(user: () => string | null) {
  const settings = reactive({ ...DEFAULTS })
  /** What was last read or sent. A field whose save failed is unknown, and so counts as changed. */
  let stored: Partial<Settings> = { ...DEFAULTS }
  let isRead = false
  /** A read that was under way by then doesn't know of it. */
  let savedSinceRead: AiConfigChanges = {}
  let lastSave: Promise<unknown> = Promise.resolve()

  /** What differs from the record, which other windows and devices change too. */
  function unsavedChanges(): AiConfigChanges {
    const changed = FIELDS.filter((field) => settings[field] !== stored[field])
    return Object.fromEntries(changed.map((field) => [field, settings[field]]))
  }
  const hasUnsavedSettings = (): boolean => Object.keys(unsavedChanges()).length > 0

  /** Before a read, so that its answer knows of what was saved so far. */
  async function whenSaved(): Promise<void> {
    let awaited: Promise<unknown>
    do {
      awaited = lastSave
      await awaited
    } while (awaited !== lastSave)
    savedSinceRead = {}
  }

  /** What the user has changed and not yet saved stays. */
  function adopt({ isActivated, context }: Settings): void {
    const unsaved = unsavedChanges()
    stored = { isActivated, context, ...savedSinceRead }
    Object.assign(settings, stored, unsaved)
    isRead = true
  }

  async function send(owner: string, changes: AiConfigChanges): Promise<boolean> {
    if (owner !== user()) return false
    try {
      await aiConfigApi.patch(changes)
      return true
    } catch (error) {
      console.warn('[AiConfig] The settings were not saved:', error)
      for (const field of owner === user() ? FIELDS : []) {
        if (!(field in changes)) continue
        delete stored[field]
        delete savedSinceRead[field]
      }
      return false
    }
  }

  async function saveAiConfigToServer(): Promise<boolean> {
    const owner = user()
    if (owner === null) return false
    if (!hasUnsavedSettings()) return true
    const changes = unsavedChanges()
    Object.assign(stored, changes)
    Object.assign(savedSinceRead, changes)
    const save = lastSave.then(() => send(owner, changes))
    lastSave = save
    return save
  }

  function reset(): void {
    Object.assign(settings, DEFAULTS)
    stored = { ...DEFAULTS }
    savedSinceRead = {}
    isRead = false
  }

  return {
    adopt,
    whenSaved,
    reset,
    isRead: () => isRead,
    exposed: {
      aiAssistantEnabled: toRef(settings, 'isActivated'),
      context: toRef(settings, 'context'),
      hasUnsavedSettings,
      saveAiConfigToServer,
    },
  }
}
