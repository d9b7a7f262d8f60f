/**
 * Streams the summary of a record. An `answer` fault may be asked for at four points: `summary_start`,
 * `summary_midway`, `summary_finish` and `summary_stop`.
 */
import * as v from 'valibot'
import { type SummaryMessage, SummaryRefusal, summaryStart } from '../../../src/shared/service/summary'
import { takeFault } from '../pendingFaults'
import type { Connection, Message } from '../live/connection'
import type { World } from '../world'
import { meetingFor } from './access'
import { paragraphsOf } from './record'
import { storeSummary } from './summaries'
import { writeSummary } from './summaryText'

const MIN_CHARACTERS = 50
/**
 * Has to be even: the midway fault is asked for at step 15, and an odd count would give a half
 * that no step equals. The 29 waits between 30 steps take about 1.2 seconds.
 */
const STEPS = 30
const STEP_MS = 40

export function summaryActions(world: World, connection: Connection) {
  const post = (message: SummaryMessage): void => connection.postUnchecked(message)
  /** Counts starts and stops, so that a stream which was given up falls silent. */
  let attempt = 0

  function pass(point: string, goOn: () => void, delayMs = 0): void {
    // The number is noted when the step is planned. A start or stop during the wait changes
    // `attempt`, so this step is dropped, and with it the rest of the stream, as each step plans
    // the next.
    const own = attempt
    const fault = takeFault(world.socketFaults, ({ to }) => to === point)
    // A fault's delay replaces the usual one and isn't added to it. After an omission, a close or
    // an error `goOn` isn't called, so the chain ends there.
    connection.later(fault?.delayMs ?? delayMs, () => {
      if (own !== attempt || fault?.omit) return
      if (fault?.close) connection.close(fault.close)
      else if (fault?.error) post({ action: 'error', ...fault.error })
      else goOn()
    })
  }

  function stream(summary: string, finish: () => void, step = 1): void {
    // Splits by code point, so that a slice can't cut a surrogate pair in two.
    const characters = [...summary]
    // Each message carries the text from its beginning, not just the new piece. Of 100 characters,
    // step 1 sends 4, step 2 sends 7 and step 30 all 100.
    const text = characters.slice(0, Math.ceil((characters.length * step) / STEPS)).join('')
    post({ action: 'ai_result', data: { text } })
    if (step === STEPS) pass('summary_finish', finish)
    else pass(step === STEPS / 2 ? 'summary_midway' : '', () => stream(summary, finish, step + 1), STEP_MS)
  }

  function start(data: unknown): void {
    const { success, output } = v.safeParse(summaryStart, data)
    if (!success) return post({ action: 'error', msg: 'Name a task and a language' })
    const owner = { userId: connection.claims.id, workspace: connection.workspace }
    const meeting = meetingFor(world, owner, output.taskId ?? 0)
    if ('code' in meeting) return post({ action: 'error', reasonCode: 'task_deleted', msg: meeting.msg })
    const said = paragraphsOf(world, meeting).paragraphList.map(({ sourceText }) => sourceText)
    // Counts the spoken source text, whatever language the summary is asked in. Exactly 50 is
    // enough.
    if (said.join('').length < MIN_CHARACTERS) {
      const params = { minChars: MIN_CHARACTERS }
      return post({ action: 'error', reasonCode: SummaryRefusal.TOO_SHORT, data: { params } })
    }
    const summary = writeSummary(world, meeting, output.lang)
    post({ action: 'start_response' })
    // The summary is stored when the last step has passed, so a stream that was stopped or failed
    // leaves the earlier one in place.
    stream(summary, () => {
      storeSummary(world, meeting.id, output.lang, summary)
      post({ action: 'finish' })
    })
  }

  return {
    take({ action, data }: Message): void {
      if (action === 'ping') return post({ action: 'pong' })
      if (action !== 'start' && action !== 'stop') return
      // Raised before `pass` notes it, so that the new step counts as current and those still
      // waiting don't. A `ping` returns earlier and leaves a running stream alone.
      attempt += 1
      if (action === 'start') pass('summary_start', () => start(data))
      else pass('summary_stop', () => post({ action: 'stop_response', data: { status: 'idle' } }))
    },
  }
}
