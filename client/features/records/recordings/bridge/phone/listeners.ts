/** Listeners of the plugin. Registering takes time, and an event that comes before it is lost. */
import type { Unsubscribe } from '@shared/desktop/unsubscribe'
import type { RecordingPlugin, RecordingPluginEvents as Events } from '@shared/phoneRecordings'
import { warnOnly } from '../log'

export const LISTENER_TIMEOUT = 'recording_listener_timeout'

export function createListeners(plugin: RecordingPlugin) {
  const registrations = new Map<Promise<unknown>, keyof Events>()

  function subscribe<Name extends keyof Events>(
    event: Name,
    listener: (payload: Events[Name]) => void,
  ): Unsubscribe {
    const registration: ReturnType<RecordingPlugin['addListener']> = Promise.resolve(
      plugin.addListener(event, (payload) => {
        if (registrations.has(registration)) listener(payload)
      }),
    )
    registrations.set(registration, event)
    // Whoever depends on the listener gets the failure from `registered`.
    const handle = registration.catch(warnOnly(`listening to ${event}`))
    return () => {
      if (!registrations.delete(registration)) return
      handle.then((held) => held?.remove()).catch(warnOnly('removing a listener'))
    }
  }

  /** Waits for the listeners of one event, or of all. */
  const registered = (only?: keyof Events): Promise<unknown> =>
    Promise.all([...registrations].flatMap(([done, event]) => (!only || event === only ? [done] : [])))

  return { subscribe, registered }
}

export type Listeners = ReturnType<typeof createListeners>
