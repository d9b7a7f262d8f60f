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
  /** Saved while the record was still missing. A read that was under way by then doesn't know of it. */
  let savedEarly: AiConfigChanges = {}
  let lastSave: Promise<unknown> = Promise.resolve()

  const changedFields = (): Field[] => FIELDS.filter((field) => settings[field] !== stored[field])
  const pick = (fields: Field[]): AiConfigChanges =>
    Object.fromEntries(fields.map((field) => [field, settings[field]]))

  /** What the user has changed and not yet saved stays. */
  function adopt({ isActivated, context }: Settings): void {
    const unsaved = pick(changedFields())
    stored = { isActivated, context, ...savedEarly }
    Object.assign(settings, stored, unsaved)
    savedEarly = {}
    isRead = true
  }

  async function send(owner: string, fields: Field[], changes: AiConfigChanges): Promise<boolean> {
    if (owner !== user()) return false
    try {
      await aiConfigApi.patch(changes)
      return true
    } catch (error) {
      console.warn('[AiConfig] The settings were not saved:', error)
      for (const field of owner === user() ? fields : []) {
        delete stored[field]
        delete savedEarly[field]
      }
      return false
    }
  }

  async function saveAiConfigToServer(): Promise<boolean> {
    const owner = user()
    if (owner === null) return false
    // Before a record was read, an untouched field is only a default and would erase what is stored.
    const fields = isRead ? FIELDS : changedFields()
    if (fields.length === 0) return true
    const changes = pick(fields)
    Object.assign(stored, changes)
    if (!isRead) Object.assign(savedEarly, changes)
    const save = lastSave.then(() => send(owner, fields, changes))
    lastSave = save
    return save
  }

  function reset(): void {
    Object.assign(settings, DEFAULTS)
    stored = { ...DEFAULTS }
    savedEarly = {}
    isRead = false
  }

  return {
    adopt,
    reset,
    isRead: () => isRead,
    exposed: {
      aiAssistantEnabled: toRef(settings, 'isActivated'),
      context: toRef(settings, 'context'),
      hasUnsavedSettings: (): boolean => changedFields().length > 0,
      saveAiConfigToServer,
    },
  }
}
