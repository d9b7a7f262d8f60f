import { getCurrentScope, onScopeDispose } from 'vue'

export type ConnectionRole = 'core-trans' | 'speech-share-viewer' | 'generic'

/** What listeners read of a close; closes that the client makes up itself have the same shape. */
export interface SocketCloseEvent {
  code: number
  reason: string
  wasClean: boolean
}

export interface WebsocketClosePayload {
  event: SocketCloseEvent
  role: ConnectionRole
  /** Holds the access token: compare it, never log it. */
  url: string | null
  /** After codes 4401 and 1006: whether the sign-in is still good. Never rejects. */
  authRecovery?: Promise<boolean>
}

/** The events that several modules may listen to, by name. */
export interface AppEvents {
  'websocket:close': WebsocketClosePayload
  /** The id of the paragraph whose speaker list opened. */
  'speaker:popover:opened': string
}

export type AppEventName = keyof AppEvents
export type AppEventHandler<Name extends AppEventName> = (payload: AppEvents[Name]) => void

type HandlerTable = { [Name in AppEventName]?: Set<AppEventHandler<Name>> }

function createEventBus() {
  let handlers: HandlerTable = {}

  function on<Name extends AppEventName>(name: Name, handler: AppEventHandler<Name>): void {
    const known: Set<AppEventHandler<Name>> = handlers[name] ?? new Set()
    known.add(handler)
    Object.assign(handlers, { [name]: known })
  }

  function off<Name extends AppEventName>(name: Name, handler: AppEventHandler<Name>): void {
    handlers[name]?.delete(handler)
  }

  /** One listener's fault must not keep the event from the others. */
  function emit<Name extends AppEventName>(name: Name, payload: AppEvents[Name]): void {
    const listeners = Array.from(handlers[name] ?? [])
    for (const handler of listeners) {
      try {
        handler(payload)
      } catch (error) {
        console.error(`[EventBus] a listener of ${name} failed:`, error)
      }
    }
  }

  function clear(): void {
    handlers = {}
  }

  return { on, off, emit, clear }
}

export const eventBus = createEventBus()

/** The same bus for screens and composables: what they listen to ends with their scope. */
export function useEventBus() {
  function listen<Name extends AppEventName>(name: Name, handler: AppEventHandler<Name>): void {
    eventBus.on(name, handler)
    if (getCurrentScope()) onScopeDispose(() => eventBus.off(name, handler))
  }

  return { emit: eventBus.emit, listen }
}
