import * as v from 'valibot'
import { reactive, watch } from 'vue'
import { optional } from '@shared/service/contract'
import { readStored, writeLocalMark } from '@/core/platform'
import { getCurrentLocale } from '@/locales'

const STORAGE_KEY = 'rovuze_call_link_preferences'

/** Empty texts leave the choice to the catalogues. */
const schema = v.object({
  hostLang: v.string(),
  guestLang: v.string(),
  /** In which the guest hears the host. */
  voiceKey: optional(v.string(), ''),
  voiceCloneEnabled: optional(v.boolean(), false),
  modelCode: optional(v.string(), ''),
  /** In which the host hears the guest. */
  peerVoiceKey: optional(v.string(), ''),
})
export type CallLinkPreferences = v.InferOutput<typeof schema>

function defaults(): CallLinkPreferences {
  const [hostLang, guestLang] = getCurrentLocale().startsWith('zh') ? ['zh', 'en'] : ['en', 'zh']
  return v.parse(schema, { hostLang, guestLang })
}

/** What the host chose last on this device, saved with every change. */
export function useCallPreferences(): CallLinkPreferences {
  const preferences = reactive(readStored(STORAGE_KEY, schema) ?? defaults())
  watch(preferences, () => writeLocalMark(STORAGE_KEY, JSON.stringify(preferences)))
  return preferences
}
