/** How the windows of the client tell each other of changed records: through local storage. */
import { useEventListener } from '@vueuse/core'
import * as v from 'valibot'
import { removeLocalText, writeLocalMark } from '@/core/platform'

export const TRANS_TASK_TITLE_EVENT_KEY = 'transTaskTitleChanged'

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // What is no JSON fails every schema.
    return undefined
  }
}

function defineNotice<Value>(key: string, schema: v.GenericSchema<Value>) {
  const remove = (): void => removeLocalText(key)
  return {
    remove,
    /** The others hear it all the same, and titles must not stay for whoever uses the browser next. */
    send(value: Value): void {
      writeLocalMark(key, JSON.stringify(value))
      remove()
    },
    /** Hears the other windows until the current scope ends. */
    listen(hear: (value: Value) => void): void {
      useEventListener('storage', (event) => {
        if (event.key !== key || !event.newValue) return
        const { success, output } = v.safeParse(schema, parseJson(event.newValue))
        if (success) hear(output)
      })
    },
  }
}

const title = { name: v.string(), useCustomName: v.boolean(), sentAt: v.number() }

export const refreshNotice = defineNotice('transTaskRefresh', v.number())
export const titleNotice = defineNotice(
  TRANS_TASK_TITLE_EVENT_KEY,
  v.object({ taskId: v.number(), ...title }),
)
export const deletedNotice = defineNotice(
  'transTaskDeleted',
  v.object({ taskIds: v.array(v.number()), sentAt: v.number() }),
)
export const foldersNotice = defineNotice(
  'transTaskFoldersChanged',
  v.object({ deletedId: v.optional(v.number()), sentAt: v.number() }),
)
export const sharedTitleNotice = defineNotice(
  'speechShareRecordTitleChanged',
  v.object({ grantId: v.number(), ...title }),
)
export const sharedDeletedNotice = defineNotice(
  'speechShareRecordDeleted',
  v.object({ grantId: v.number(), sentAt: v.number() }),
)

/** At each start: older versions let the last title lie. */
export function removeOldTitles(): void {
  titleNotice.remove()
  sharedTitleNotice.remove()
}
