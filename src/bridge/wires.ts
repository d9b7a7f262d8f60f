import { ipcRenderer } from 'electron'
import type { Unsubscribe } from '@shared/desktopApi'
import type { Channel } from '@shared/shellCalls'

/** A member that asks the shell and promises its answer. */
export const ask = <Member extends (...args: never[]) => Promise<unknown>>(
  channel: Channel<Member>,
): Member => ((...args: unknown[]) => ipcRenderer.invoke(channel, ...args)) as unknown as Member

/** A member that tells the shell something and expects no answer. */
export const tell = <Member extends (...args: never[]) => void>(channel: Channel<Member>): Member =>
  ((...args: unknown[]) => ipcRenderer.send(channel, ...args)) as unknown as Member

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
export const subscribe = <Member extends (callback: never) => Unsubscribe>(
  channel: Channel<Member>,
): Member => ((callback: (...payload: unknown[]) => unknown) => hear(channel, callback)) as unknown as Member
