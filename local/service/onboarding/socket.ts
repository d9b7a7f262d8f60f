/** The socket of a trial. Its time is the time of the sound that arrives. */
import type { RawData, WebSocket } from 'ws'
import { TRIAL_PAUSE_COMMAND, type TrialEvent } from '../../../src/shared/service/onboarding'
import { Recogniser, type Result } from '../live/recogniser'
import type { World } from '../world'
import { TRIAL_SCRIPT } from './content'
import { redeemTicket, type TrialSession } from './sessions'

export const TRIAL_SOCKET_ENDPOINT = '/ws/onboarding'

/**
 * 16,000 samples a second at two bytes each make 32 bytes per millisecond, so a message of 3,200
 * bytes uses up 100 ms of the trial.
 */
const BYTES_PER_MS = 32
const TICKET_REFUSED = 1008

/**
 * Runs one connection of a trial. The phase goes from waiting to running with the first sound, and
 * ends at stopped. The time left and the sentences live in the session, so a later connection with
 * a new ticket carries on from them.
 */
function serve(socket: WebSocket, session: TrialSession): void {
  const send = (event: TrialEvent): void => socket.send(JSON.stringify(event))
  const remaining = () => ({ remainingMs: Math.round(session.remainingMs) })
  // Each connection has a new recogniser that counts from 1 again. Adding the number of sentences
  // kept so far continues the count: after one sentence, the next one gets id 2. It is read once,
  // since the number grows while this connection runs.
  const earlier = Object.keys(session.sentences).length
  let phase: 'waiting' | 'running' | 'stopped' = 'waiting'

  function onResult({ action, data: { text, lang, sentenceEnd, sentenceId: counted } }: Result): void {
    const sentenceId = earlier + Number(counted)
    // Original and translation arrive as separate results for the same id. Spreading the stored
    // entry first keeps the half that the other kind of result has written.
    session.sentences[sentenceId] = {
      ...session.sentences[sentenceId],
      ...(action === 'asr'
        ? { sourceText: text, sourceLang: lang, sourceFinal: sentenceEnd }
        : { targetText: text, targetLang: lang, targetFinal: sentenceEnd }),
    }
    send({ event: action, data: { sentenceId, result: { text, lang, sentenceEnd }, ...remaining() } })
  }

  const side = { lang: session.sourceLanguage, targets: [session.targetLanguage] }
  // Starts the script where the last connection left off and wraps round at its end. With one
  // earlier sentence, the script begins at its second line and the first line moves to the back.
  const next = earlier % TRIAL_SCRIPT.length
  const script = [...TRIAL_SCRIPT.slice(next), ...TRIAL_SCRIPT.slice(0, next)]
  const recogniser = new Recogniser({ onResult, onSentence() {} }, [side, side], false, script)

  // The flush has to come before the 'stopped' event, because it can still bring the final results
  // of the open sentence, and the client should get those first. The phase is set at the start so
  // that later messages are ignored while the socket closes.
  function stop(code: string): void {
    phase = 'stopped'
    recogniser.flush()
    send({ event: 'stopped', data: { code, ...remaining() } })
    socket.close()
  }

  function hear(sound: Buffer): void {
    if (phase === 'waiting') send({ event: 'running', data: remaining() })
    phase = 'running'
    // The time is taken off before the recogniser hears the sound, so the results that follow
    // report what is really left. Clamping at zero lets the test below compare with exactly 0,
    // even when the last piece of sound was longer than the rest.
    session.remainingMs = Math.max(0, session.remainingMs - sound.length / BYTES_PER_MS)
    recogniser.hear(sound)
    if (session.remainingMs === 0 || session.closed) stop('trial_exhausted')
  }

  socket.on('message', (raw: RawData, isBinary: boolean) => {
    if (phase === 'stopped') return
    if (isBinary) hear(raw as Buffer)
    else if (String(raw) === TRIAL_PAUSE_COMMAND) stop('trial_paused')
  })
  // A connection may end without a pause command. The open sentence is then ended here, so that
  // its results still reach the session.
  socket.on('close', () => recogniser.flush())
  send({ event: 'ready' })
}

export function serveTrial(world: World, socket: WebSocket, query: URLSearchParams): void {
  // Attached before anything else, because Node throws when an 'error' event has no listener, and
  // that would bring down the whole service.
  socket.on('error', (error) => console.warn('[service] trial socket:', error.message))
  const session = redeemTicket(world, query.get('ticket'))
  if (session) serve(socket, session)
  else socket.close(TICKET_REFUSED, 'ticket refused')
}
