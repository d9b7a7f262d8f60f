import { ipcRenderer } from 'electron'
import type { Unsubscribe } from '@shared/desktopApi'

/** A member that asks the shell and promises its answer. */
export const ask =
  <Args extends unknown[], Answer>(channel: string): ((...args: Args) => Promise<Answer>) =>
  (...args) =>
    ipcRenderer.invoke(channel, ...args)

/** A member that tells the shell something and expects no answer. */
export const tell =
  <Args extends unknown[]>(channel: string): ((...args: Args) => void) =>
  (...args) =>
    ipcRenderer.send(channel, ...args)

/** Hears a channel until the returned function is called; that removes this one listener. */
export function hear<Payload extends unknown[]>(
  channel: string,
  callback: (...payload: Payload) => unknown,
): Unsubscribe {
  const listener = (_event: unknown, ...payload: unknown[]): void => void callback(...(payload as Payload))
  ipcRenderer.on(channel, listener)
  return () => void ipcRenderer.removeListener(channel, listener)
}

/** A member that subscribes to a channel. */
export const subscribe =
  <Payload extends unknown[]>(
    channel: string,
  ): ((callback: (...payload: Payload) => unknown) => Unsubscribe) =>
  (callback) =>
    hear(channel, callback)
