import type { DesktopBridge } from './desktopApi'
import type { Channel } from './shellCalls'

/** Events of the floating subtitle window. Windows uses them too; the names are older than that. */
export const MAC_PIP_STATE_CHANGED_CHANNEL = 'MAC_PIP_STATE_CHANGED' as Channel<
  DesktopBridge['onMacPipStateChanged']
>
export const MAC_PIP_VISIBILITY_CHANGED_CHANNEL = 'MAC_PIP_VISIBILITY_CHANGED' as Channel<
  DesktopBridge['onMacPipVisibilityChanged']
>
export const MAC_PIP_INTERACTION_CHANGED_CHANNEL = 'MAC_PIP_INTERACTION_CHANGED' as Channel<
  DesktopBridge['onMacPipInteractionChanged']
>
export const MAC_PIP_CONTROL_ACTION_CHANNEL = 'MAC_PIP_CONTROL_ACTION' as Channel<
  DesktopBridge['onMacPipControlAction']
>

/** With this in its query the client shows the floating subtitles, and nothing else. */
export const PIP_QUERY_KEY = 'desktopWindow'
export const PIP_QUERY_VALUE = 'mac-pip'
