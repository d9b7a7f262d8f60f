/** The settings. The panel is installed globally: raise its flag of the `ui` store. */
import { loadLater } from '@/kit/loadLater'

/** Also the help tab of an organisation's administration. */
export const SettingsHelp = loadLater(() => import('./help/SettingsHelp.vue'))
