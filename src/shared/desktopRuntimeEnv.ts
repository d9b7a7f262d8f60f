/*
 * Channels for reading the service stage and switching it, with their types taken from
 * `RuntimeEnvBridge`.
 */
import type { RuntimeEnvBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const DESKTOP_RUNTIME_ENV_GET_STATUS = 'DESKTOP_RUNTIME_ENV_GET_STATUS' as Channel<
  RuntimeEnvBridge['getStatus']
>
export const DESKTOP_RUNTIME_ENV_SWITCH = 'DESKTOP_RUNTIME_ENV_SWITCH' as Channel<
  RuntimeEnvBridge['switchTo']
>
