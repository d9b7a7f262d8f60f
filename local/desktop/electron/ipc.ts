/** Calls from pages: who makes them, and which of the shell's handlers answers. */
import { EventEmitter } from 'node:events'
import type { IpcMain, IpcMainInvokeEvent } from 'electron'
import type { PageMessage, ShellMessage } from '../page/wire'
import type { Members } from './settings'

export interface Frame {
  url: string
}

interface Caller {
  /** The page. Only the handlers look into it. */
  sender: object
  /**
   * Null is possible, so a handler has to check it before it reads the address.
   */
  senderFrame: Frame | null
}

type Handler = Parameters<IpcMain['handle']>[1]

class MainIpc extends EventEmitter implements Members<IpcMain, 'handle' | 'removeHandler'> {
  private readonly handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    // A second handler is an error and doesn't replace the first; `removeHandler` has to come
    // before.
    if (this.handlers.has(channel)) throw new Error(`There is a handler for '${channel}' already`)
    this.handlers.set(channel, handler)
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel)
  }

  /**
   * A `send` goes to the listeners and gets no answer. An `invoke` is answered under its `id`, by
   * which the page can match it to its call.
   */
  async hear(caller: Caller, message: PageMessage, answer: (message: ShellMessage) => void): Promise<void> {
    if (message.kind === 'send') this.emit(message.channel, caller, ...message.args)
    if (message.kind !== 'invoke') return
    const { id, channel, args } = message
    try {
      // Inside the `try`, so that an unknown channel is answered with a failure too and the page
      // doesn't wait for ever. The `await` below accepts handlers that return a value as well as
      // those that return a promise.
      const handler = this.handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      const value: unknown = await handler(caller as unknown as IpcMainInvokeEvent, ...args)
      answer({ kind: 'answer', id, value })
    } catch (error) {
      answer({
        kind: 'failure',
        id,
        message: `Error invoking remote method '${channel}': ${String(error)}`,
      })
    }
  }
}

export const ipcMain = new MainIpc()
