/*
 * Names four channels for updating the shell, three for calls and one for events, each cast to a
 * Channel typed by its ShellUpdateBridge member.
 */
import type { ShellUpdateBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const SHELL_UPDATE_GET_STATUS = 'SHELL_UPDATE_GET_STATUS' as Channel<ShellUpdateBridge['getStatus']>
export const SHELL_UPDATE_START = 'SHELL_UPDATE_START' as Channel<ShellUpdateBridge['start']>
export const SHELL_UPDATE_QUIT_AND_INSTALL = 'SHELL_UPDATE_QUIT_AND_INSTALL' as Channel<
  ShellUpdateBridge['quitAndInstall']
>
export const SHELL_UPDATE_EVENT_CHANNEL = 'SHELL_UPDATE_EVENT' as Channel<ShellUpdateBridge['onEvent']>
