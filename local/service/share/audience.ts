/** Who watches a presentation just now, and everything that they get to hear of it. */
import type { ShareMessage, ShareSpeakerStateMessage } from '../../../src/shared/service/shareSocket'
import type { Connection } from '../live/connection'
import type { Result } from '../live/recogniser'
import type { LiveTask } from '../live/task'
import { synthesize } from '../speech/synthesize'
import type { World } from '../world'
import type { Share } from './shares'

export interface Viewer {
  readonly connection: Connection
  readonly share: Share
  /** The pairs whose speech is wanted. */
  spokenPairs: string[]
  /** Says the share's status, if it isn't the one said last. */
  tellStatus(): void
}

/**
 * Filled when a connection is admitted to a share. The keys are weak, so an entry needs no removal
 * when its connection goes.
 */
export const viewerOn = new WeakMap<Connection, Viewer>()

/**
 * Starts from the world's connections on each call, so whoever has left that set no longer counts.
 * Connections without an entry in `viewerOn` yield an empty list, which `flatMap` drops.
 */
export const viewersOf = (world: World, taskId: number): Viewer[] =>
  [...world.connections]
    .flatMap((connection) => viewerOn.get(connection) ?? [])
    .filter(({ share }) => share.taskId === taskId)

export function tellViewerCount(world: World, share: Share): void {
  const viewers = viewersOf(world, share.taskId)
  // The peak only rises, and is raised before the message is built: after four viewers have come
  // and gone, the count is 0 and the peak still 4.
  share.viewerPeak = Math.max(share.viewerPeak, viewers.length)
  const data = { viewerCount: viewers.length, viewerPeak: share.viewerPeak }
  for (const viewer of viewers) viewer.connection.post({ action: 'share_viewer_count', data })
}

type SpeakerChange = Omit<ShareSpeakerStateMessage, 'schemaVersion'>

export const speakerMessage = (change: SpeakerChange): ShareMessage => ({
  action: 'share_speaker_state',
  data: { schemaVersion: 1, ...change },
})

export function tellSpeakerChange(world: World, task: LiveTask, change: SpeakerChange): void {
  for (const viewer of viewersOf(world, task.id)) viewer.connection.post(speakerMessage(change))
}

/** Every viewer gets every language, and may change theirs without losing the text so far. */
export function tellViewers(world: World, task: LiveTask, { action, data }: Result): void {
  for (const viewer of viewersOf(world, task.id)) {
    // The status goes first, so that a viewer doesn't get words under a status that is out of
    // date.
    viewer.tellStatus()
    viewer.connection.report({ action, data: { ...data, remainingTime: 0 } })
  }
  // Only a finished sentence of a translation is spoken; partial text would be said again with
  // each correction.
  if (action !== 'translation' || !data.sentenceEnd) return
  // Not awaited, so text goes on while speech is being made. The catch keeps a failed synthesis
  // from becoming an unhandled rejection.
  speakToViewers(world, task, data).catch((error: unknown) => console.error('[service] no speech:', error))
}

async function speakToViewers(world: World, task: LiveTask, translation: Result['data']): Promise<void> {
  const { sentenceId, segmentIndex, text, lang, transType } = translation
  // Only the target counts: for `ja`, both `en-ja` and `auto-ja` match.
  const isOfLanguage = (pair: string): boolean => pair.endsWith(`-${lang}`)
  const listeners = () =>
    viewersOf(world, task.id).filter(({ spokenPairs }) => spokenPairs.some(isOfLanguage))
  // Asked before the costly step: nothing is synthesised if nobody listens or a pair into this
  // language is muted.
  if (listeners().length === 0 || [...task.mutedPairs].some(isOfLanguage)) return
  // The first voice set for a pair into this language wins. Without one, `voice` is undefined and
  // its spread adds nothing to the request.
  const [, voice] = [...task.voices].find(([pair]) => isOfLanguage(pair)) ?? []
  const speech = await synthesize(world, { text, language: lang, ...voice })
  const sentences = {
    sentenceRef: { sentenceId, segmentIndex },
    sentenceRefs: [{ $ref: '$.data.sentenceRef' }],
  }
  // Listeners are looked up again, because viewers may have left, joined or changed their
  // subscription during the synthesis.
  for (const { connection } of listeners()) {
    connection.report({ action: 'tts_audio', data: { ...speech, ...sentences, text, transType } })
  }
}
