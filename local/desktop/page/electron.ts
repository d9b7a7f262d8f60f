/** The module `electron` as a bridge script sees it. It runs in a script world beside the page's own. */
import type { ContextBridge, IpcRenderer } from 'electron'
import { decode, encode, FROM_SHELL, type PageMessage, type ShellMessage, TO_SHELL } from './wire'
import { DISPLAY_CAPTURE, HANDSHAKE, joinWorlds } from './worlds'

type Listener = (event: unknown, ...args: unknown[]) => void

const scope = globalThis as unknown as Record<string, (text: string) => void>
const tellShell = (message: PageMessage): void => scope[TO_SHELL]!(encode(message))

const waiting = new Map<number, (message: ShellMessage) => void>()
const listeners = new Map<string, Listener[]>()
let lastId = 0

function hearShell(message: ShellMessage): void {
  if (message.kind === 'event') {
    for (const listener of listeners.get(message.channel) ?? []) {
      // One failing listener must not keep the event from the others.
      queueMicrotask(() => listener({}, ...message.args))
    }
  } else {
    waiting.get(message.id)?.(message)
    waiting.delete(message.id)
  }
}
scope[FROM_SHELL] = (text) => hearShell(decode(text) as ShellMessage)

interface Renderer extends Pick<IpcRenderer, 'invoke' | 'send'> {
  on(channel: string, listener: Listener): void
  removeListener(channel: string, listener: Listener): void
}

/** Asks the shell; a failure carries the error's text. */
function ask(message: (id: number) => PageMessage): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const id = ++lastId
    waiting.set(id, (reply) => {
      if (reply.kind === 'answer') resolve(reply.value)
      else if (reply.kind === 'failure') reject(new Error(reply.message))
    })
    tellShell(message(id))
  })
}

export const ipcRenderer: Renderer = {
  invoke: (channel, ...args) => ask((id) => ({ kind: 'invoke', id, channel, args })),
  send: (channel, ...args) => tellShell({ kind: 'send', channel, args }),
  on: (channel, listener) => void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  removeListener(channel, listener) {
    const left = [...(listeners.get(channel) ?? [])]
    const at = left.lastIndexOf(listener)
    if (at >= 0) left.splice(at, 1)
    listeners.set(channel, left)
  },
}

const node = document.createElement('i')
const worlds = joinWorlds(node, 'bridge')
window.dispatchEvent(new MouseEvent(HANDSHAKE, { relatedTarget: node }))

worlds.publish(DISPLAY_CAPTURE, () => ask((id) => ({ kind: 'display', id })))

export const contextBridge: Pick<ContextBridge, 'exposeInMainWorld'> = {
  exposeInMainWorld: (name, api) => worlds.publish(name, api),
}

const darkTheme = matchMedia('(prefers-color-scheme: dark)')
const tellTheme = (): void => tellShell({ kind: 'theme', isDark: darkTheme.matches })
darkTheme.addEventListener('change', tellTheme)
tellTheme()

// Of focus, pointer and displays the browser's protocol tells nothing.
const tellFocus = (): void => tellShell({ kind: 'focus', isFocused: document.hasFocus() })
for (const change of ['focus', 'blur']) window.addEventListener(change, tellFocus)
tellFocus()

for (const crossing of ['pointerover', 'pointerout'] as const) {
  window.addEventListener(crossing, ({ relatedTarget }) => {
    if (!relatedTarget) tellShell({ kind: 'pointer', isInside: crossing === 'pointerover' })
  })
}

const display = screen as Screen & EventTarget & { availLeft: number; availTop: number }
function tellScreen(): void {
  const { availLeft: x, availTop: y, availWidth: width, availHeight: height } = display
  tellShell({ kind: 'screen', workArea: { x, y, width, height } })
}
// Only secure pages hear of changes.
display.addEventListener?.('change', tellScreen)
tellScreen()

// Closing a window must be able to wait for the shell, so the page objects to being unloaded. Pages that the
// page itself goes on to are no closing and raise no question.
interface Leaving extends Event {
  readonly destination: { readonly sameDocument: boolean }
  readonly downloadRequest: string | null
}
let isLeaving = false
const { navigation } = window as { navigation?: EventTarget }
navigation?.addEventListener('navigate', (event) => {
  const { destination, downloadRequest } = event as Leaving
  if (destination.sameDocument || downloadRequest !== null) return
  isLeaving = true
  setTimeout(() => (isLeaving = false), 1000)
})
window.addEventListener('beforeunload', (event) => {
  if (!isLeaving) event.preventDefault()
})
