/** What pages may use of the machine. The web profile is shared by every window, sign-in pages included. */
import type { Session } from 'electron'
import { isWindows } from '@shared/systemName'
import type { RuntimeStage } from '../stage/runtimeStage'

/** Microphone and camera, the screen, and writing to the clipboard; each has gone by several names. */
const FOR_THE_CLIENT = [
  'media',
  'audioCapture',
  'videoCapture',
  'screenCapture',
  'display-capture',
  'clipboard-write',
  'clipboard-sanitized-write',
]

export const isOfferedToClient = (permission: string): boolean =>
  FOR_THE_CLIENT.includes(permission) || (permission === 'fullscreen' && isWindows)

export function installPermissionPolicy(session: Session, stage: Pick<RuntimeStage, 'isAppOrigin'>): void {
  session.setPermissionRequestHandler((page, permission, answer, { requestingUrl }) =>
    answer(isOfferedToClient(permission) && stage.isAppOrigin(requestingUrl || page.getURL())),
  )
}
