/** Takes a running task to another server: a new launch, a new connection, and `resume` on it. */
import type { LinkStep, ServiceLink } from '../lifecycle/serviceLink'
import type { TaskMessages } from '../requests/messages'

const FAILURE_AT: Readonly<Record<LinkStep, string>> = {
  connect: 'drain_connect_failed',
  send: 'drain_resume_send_failed',
  speech: 'drain_resume_flow_failed',
}

export interface ServerMoveOptions {
  messages: TaskMessages
  link: ServiceLink
  validateAudio(context: { isWanted: () => boolean }): Promise<void>
  lockWorkspace(): void
}

export interface ServerMove {
  /** Resolves when the request is out; `onStage` hears what a failure from then on would mean. */
  (owns: () => boolean, onStage: (failure: string) => void): Promise<void>
}

export function createServerMove({ messages, link, ...options }: ServerMoveOptions): ServerMove {
  return async function moveToNewServer(owns, onStage) {
    await options.validateAudio({ isWanted: owns })
    if (!owns()) return
    options.lockWorkspace()
    const launch = await link.resolveLaunch(owns)
    if (!owns()) return
    await link.ask({
      action: 'resume',
      data: () => messages.drainResume(launch),
      owns,
      onStep: (step) => onStage(FAILURE_AT[step]),
    })
  }
}
