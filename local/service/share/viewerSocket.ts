/** The socket of somebody who watches a presentation. */
import * as v from 'valibot'
import { describeIssues } from '../../../src/shared/service/contract'
import { type ViewerData, viewerMessages } from '../../../src/shared/service/shareSocket'
import type { Connection, Message } from '../live/connection'
import { speakersOf } from '../speakers'
import type { World } from '../world'
import { speakerMessage, tellViewerCount, type Viewer, viewerOn } from './audience'
import { publicSession } from './sessions'
import { allShares, type Share, updateStatus } from './shares'
import { isTicketValid } from './tickets'

const TICKET_REFUSED = 4403
/** A task pauses, ends or loses its line in many places; its viewers find out by looking. */
const STATUS_CHECK_MS = 100

type ViewerAction = keyof typeof viewerMessages

const isViewerAction = (action: string): action is ViewerAction => Object.hasOwn(viewerMessages, action)

/**
 * Makes the connection a viewer, then sends what it needs to begin: the status, the viewer count
 * and, if speakers are told apart, what is known of them.
 */
function admit(world: World, connection: Connection, share: Share): Viewer {
  let toldStatus = ''
  const viewer: Viewer = {
    connection,
    share,
    spokenPairs: [],
    tellStatus() {
      // The cheap look comes first, as this runs every 100 ms and before each result. What is
      // remembered is the status actually sent, since building the session looks once more and may
      // find a newer one.
      if (updateStatus(world, share) === toldStatus) return
      const data = publicSession(world, share, connection.claims.id)
      toldStatus = data.status
      connection.post({ action: 'share_status', data })
    },
  }
  function followStatus(): void {
    viewer.tellStatus()
    connection.later(STATUS_CHECK_MS, followStatus)
  }

  // Must precede the first count, or the newcomer would neither be counted nor told.
  viewerOn.set(connection, viewer)
  connection.socket.on('close', () => tellViewerCount(world, share))
  followStatus()
  tellViewerCount(world, share)
  if (world.tasks.get(share.taskId)?.diarizationEnabled) {
    const { profiles, deletedSpeakerIds } = speakersOf(world, share.taskId)
    connection.post(speakerMessage({ kind: 'snapshot', profiles, deletedSpeakerIds }))
  }
  return viewer
}

export function viewerActions(world: World, connection: Connection, query: URLSearchParams) {
  const userId = connection.claims.id
  const share = allShares(world).get(query.get('shareCode') ?? '')
  // An unknown share and a bad ticket get the same answer.
  if (!share || !isTicketValid(world, query.get('joinTicket') ?? '', share, userId)) {
    connection.close(TICKET_REFUSED, 'ticket refused')
    // Messages may still arrive while the socket closes; they are ignored.
    return { take: (): void => {} }
  }
  const viewer = admit(world, connection, share)

  // The mapped type demands a handler for each action in `viewerMessages`, so a new message
  // without one doesn't compile.
  const actions: { [Action in ViewerAction]: (data: ViewerData<Action>) => void } = {
    // This also enters the user in the audience, whose members are granted the record when the
    // host ends the share. Choosing again replaces the language.
    share_viewer_target: ({ targetLang }) => void share.audience.set(userId, targetLang),
    tts_subscribe({ enabled, transTypes }) {
      // Replaces the earlier list instead of adding to it, and disabling empties it.
      viewer.spokenPairs = enabled ? transTypes : []
    },
    share_speaker_sync({ requestId, sentenceRefs }) {
      // Keys such as `1:0` are used because a Set compares objects by identity, not by content.
      const asked = new Set(sentenceRefs.map((ref) => `${ref.sentenceId}:${ref.segmentIndex}`))
      // Only moved sentences are answered; one that was asked for but never moved is simply
      // absent. The stored `asrSentenceId` goes out as `sentenceId`.
      const overrides = speakersOf(world, share.taskId)
        .overrides.filter((one) => asked.has(`${one.asrSentenceId}:${one.segmentIndex}`))
        .map(({ asrSentenceId, ...rest }) => ({ ...rest, sentenceId: asrSentenceId }))
      connection.answer(
        'share_speaker_sync',
        speakerMessage({ kind: 'override_snapshot', requestId, overrides }),
      )
    },
  }

  // The type parameter ties the schema to its handler. Data that doesn't fit is answered with an
  // error, and the socket stays open.
  function act<Action extends ViewerAction>(action: Action, data: unknown): void {
    const { output, issues } = v.safeParse(viewerMessages[action], data)
    if (issues) connection.post({ action: 'error', msg: `Invalid ${action} (${describeIssues(issues)})` })
    else actions[action](output)
  }

  return {
    take({ action, data }: Message): void {
      // A ping is answered here without a schema. Any other action that isn't a viewer's gets no
      // answer.
      if (action === 'ping') connection.post({ action: 'pong' })
      else if (isViewerAction(action)) act(action, data)
    },
  }
}
