/**
 * The registry of the channels that pages can call. Every service adds its own here, and here alone it is
 * checked who calls: a window's main frame can be navigated anywhere, and keeps the bridge.
 */
import { ipcMain, type IpcMainEvent, type IpcMainInvokeEvent } from 'electron'
import type { Channel } from '@shared/shellCalls'
import { type ChannelEvent, isAppOriginMainFrame } from './senderCheck'
import type { RuntimeStage } from './stage/runtimeStage'
import type { ShellWindows } from './window/shellWindows'

export interface ChannelRules {
  /** What is logged, with the error, before a failure reaches the page. */
  failure?: string
  /** Only the main window may call, not the floating one. */
  isMainWindowOnly?: boolean
  /** What a caller hears that may not call. */
  refusal?: string
}

type Member = (...args: never[]) => unknown
type Untrusted<Args> = { [Index in keyof Args]: unknown }

/** Gives what the bridge promises, and trusts none of its arguments. */
type Handler<Event, Served extends Member> = (
  event: Event,
  ...args: Untrusted<Parameters<Served>>
) => ReturnType<Served> | Awaited<ReturnType<Served>>

export type Channels = ReturnType<typeof createChannels>

export function createChannels(windows: ShellWindows, stage: Pick<RuntimeStage, 'appOrigin'>) {
  const answered = new Set<string>()

  function isAllowed(event: ChannelEvent, { isMainWindowOnly }: ChannelRules): boolean {
    const callers = isMainWindowOnly ? [windows.main] : [windows.main, windows.floating]
    return callers.some((window) => isAppOriginMainFrame(event, window, stage.appOrigin()))
  }

  return {
    /** Answers requests on a channel. A failure rejects the page's call with the same error. */
    answer<Served extends Member>(
      channel: Channel<Served>,
      handler: Handler<IpcMainInvokeEvent, Served>,
      rules: ChannelRules = {},
    ): void {
      answered.add(channel)
      ipcMain.handle(channel, async (event, ...args: Untrusted<Parameters<Served>>) => {
        if (!isAllowed(event, rules)) throw new Error(rules.refusal ?? 'Shell call refused')
        try {
          return await handler(event, ...args)
        } catch (error) {
          if (rules.failure) console.error(rules.failure, error)
          throw error
        }
      })
    },

    /** Hears one-way messages on a channel. */
    hear<Served extends Member>(
      channel: Channel<Served>,
      handler: Handler<IpcMainEvent, Served>,
      rules: ChannelRules = {},
    ): void {
      ipcMain.on(channel, (event, ...args: Untrusted<Parameters<Served>>) => {
        if (isAllowed(event, rules)) handler(event, ...args)
      })
    },

    isAnswered: (channel: string): boolean => answered.has(channel),
  }
}
