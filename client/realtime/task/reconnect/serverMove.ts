/** Takes a running task to another server: a new launch, a new connection, and `resume` on it. */
import type { LinkStep, ServiceLink } from '../lifecycle/serviceLink'
import type { TaskMessages } from '../requests/messages'

export interface ServerMoveOptions {
  messages: TaskMessages
  link: ServiceLink
  validateAudio(context: { isWanted: () => boolean }): Promise<void>
  lockWorkspace(): void
}

export interface ServerMove {
  /** Resolves when the request is out. */
  (owns: () => boolean, onStep: (step: LinkStep) => void): Promise<void>
}

export function createServerMove({ messages, link, ...options }: ServerMoveOptions): ServerMove {
  return async function moveToNewServer(owns, onStep) {
    await options.validateAudio({ isWanted: owns })
    if (!owns()) return
    options.lockWorkspace()
    const launch = await link.resolveLaunch(owns)
    if (!owns()) return
    await link.ask({
      action: 'resume',
      data: () => messages.drainResume(launch),
      owns,
      onStep,
    })
  }
}
