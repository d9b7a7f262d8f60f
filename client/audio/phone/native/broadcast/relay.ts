/** Events of the extension: whether it broadcasts, and what the service tells it. */
import { fieldsOf } from '@shared/util/record'
import { AnalyticsEvent, trackAnalyticsEvent } from '@/core/analytics'
import { realtimeObservation } from '@/core/diagnostics'
import { PHONE_PLUGIN, type PhoneListenerHandle, phonePlugin } from '@/core/platform'
import { broadcast } from '../../broadcastState'
import { iosAppAudio, type IosAppAudioPlugin, readBroadcastStatus } from './plugin'

/** A message of the interpretation socket that the extension holds, or one of its own. */
export interface IosRealtimeMessage {
  action: string
  data?: unknown
  msg?: unknown
  code?: unknown
}

interface AppStatePlugin {
  addListener(
    event: 'appStateChange',
    listener: (state: { isActive: boolean }) => void,
  ): Promise<PhoneListenerHandle>
}

const messageListeners = new Set<(message: IosRealtimeMessage) => void>()
const levelListeners = new Set<(level: number) => void>()
/**
 * The highest total of lost messages reported so far, not the number since the last report.
 */
let lastDroppedCount = 0
let installation: Promise<void> | null = null

/**
 * Reports the new total, not the difference: after 3 a further 3 is silent, and a 5 is reported as
 * 5.
 */
async function checkAfterReturn(plugin: IosAppAudioPlugin): Promise<void> {
  const { eventQueueDroppedCount = 0 } = await readBroadcastStatus(plugin)
  if (eventQueueDroppedCount <= lastDroppedCount) return
  lastDroppedCount = eventQueueDroppedCount
  trackAnalyticsEvent(AnalyticsEvent.IOS_APP_AUDIO_EVENT_QUEUE_DROPPED, {
    dropped_count: eventQueueDroppedCount,
  })
}

/**
 * Gives null for broken JSON and for a message whose `action` is no string, so the code behind it
 * can rely on that field.
 */
function parseMessage(text: string): IosRealtimeMessage | null {
  try {
    const message = fieldsOf(JSON.parse(text))
    return typeof message.action === 'string' ? { ...message, action: message.action } : null
  } catch {
    return null // reported by the caller
  }
}

/** One listener's fault must not keep the message from the others. */
function tell<T>(listeners: ReadonlySet<(event: T) => void>, event: T): void {
  // Whoever joins because of this event hears the next one.
  const present = Array.from(listeners)
  for (const listener of present) {
    try {
      listener(event)
    } catch (error) {
      console.error('[IosAppAudio] a listener failed:', error)
    }
  }
}

/**
 * Diagnostics and levels end here and never reach the message listeners. Whatever else has an
 * action is passed on to them.
 */
function receive(text: string): void {
  const message = parseMessage(text)
  if (!message) {
    console.warn('[IosAppAudio] dropped what is no message')
    return
  }
  if (message.action === 'ios_app_audio_diagnostic') {
    realtimeObservation.externalProgress(message.data)
    return
  }
  if (message.action === 'ios_app_audio_level') {
    const level = Number(fieldsOf(message.data).level)
    // A level that is missing or not finite is dropped. Others are brought into 0 to 100, so that
    // 140 becomes 100 and -5 becomes 0.
    if (Number.isFinite(level)) tell(levelListeners, Math.min(100, Math.max(0, level)))
    return
  }
  // A pong is noted as a sign of life and still goes to the listeners.
  if (message.action === 'pong') realtimeObservation.tick()
  tell(messageListeners, message)
}

async function install(plugin: IosAppAudioPlugin): Promise<void> {
  // Collected one by one, so that a failure halfway can take back exactly those that were added.
  const handles: PhoneListenerHandle[] = []
  try {
    handles.push(
      await plugin.addListener('broadcastStateChanged', ({ broadcasting, eventQueueDroppedCount }) => {
        broadcast.active.value = broadcasting === true
        // A count of zero or none starts the comparison afresh. Otherwise 2 lost messages after an
        // earlier 3 would go unreported.
        if (!eventQueueDroppedCount) lastDroppedCount = 0
      }),
    )
    // Without the app plugin the relay still works, and only the check for lost messages on return
    // is left out.
    const app = phonePlugin<AppStatePlugin>(PHONE_PLUGIN.app)
    const returns = app?.addListener('appStateChange', ({ isActive }) => {
      if (!isActive) return
      // Nobody waits for this check, so its failure has to be caught here.
      checkAfterReturn(plugin).catch((error: unknown) => {
        console.warn('[IosAppAudio] the status could not be read:', error)
      })
    })
    if (returns) handles.push(await returns)
    handles.push(await plugin.addListener('realtimeMessage', ({ messageJson }) => receive(messageJson)))
  } catch (error) {
    // The next try installs all of them again; none may hear everything twice.
    await Promise.allSettled(handles.map(async (handle) => await handle.remove()))
    throw error
  }
}

/** Installed once a page; after a failure the next call tries again. */
export async function ensureIosAppAudioListeners(): Promise<void> {
  const plugin = iosAppAudio()
  if (!plugin) return
  // The promise is stored before anything is awaited, so callers that come at the same time share
  // one installation. After success it stays and answers every later call at once.
  installation ??= install(plugin)
  try {
    await installation
  } catch (error) {
    installation = null
    throw error
  }
}

function subscribe<T>(listeners: Set<(event: T) => void>, listener: (event: T) => void): () => void {
  // Joined before the installation is through, so the first event is not missed. If installing
  // fails, the listener stays in the set and hears events once a later call succeeds.
  listeners.add(listener)
  ensureIosAppAudioListeners().catch((error: unknown) => {
    console.warn('[IosAppAudio] nothing will be heard of the broadcast:', error)
  })
  // Takes away only this listener; those at the plugin stay for the others.
  return () => void listeners.delete(listener)
}

export const onIosRealtimeEvent = (listener: (message: IosRealtimeMessage) => void): (() => void) =>
  subscribe(messageListeners, listener)

export const onIosAppAudioLevel = (listener: (level: number) => void): (() => void) =>
  subscribe(levelListeners, listener)
