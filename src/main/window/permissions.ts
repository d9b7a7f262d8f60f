/** What pages may use of the machine. The web profile is shared by every window, sign-in pages included. */
import type { Session } from 'electron'
import { isWindows } from '@shared/systemName'
import type { RuntimeStage } from '../stage/runtimeStage'

/** Microphone, camera and loudspeakers, the screen, and writing to the clipboard; each has gone by several names. */
const FOR_THE_CLIENT = [
  'media',
  'audioCapture',
  'videoCapture',
  'speaker-selection',
  'screenCapture',
  'display-capture',
  'clipboard-write',
  'clipboard-sanitized-write',
]

const isOfferedToClient = (permission: string): boolean =>
  FOR_THE_CLIENT.includes(permission) || (permission === 'fullscreen' && isWindows)

export function installPermissionPolicy(session: Session, stage: Pick<RuntimeStage, 'isAppOrigin'>): void {
  const isGranted = (permission: string, address: string): boolean =>
    isOfferedToClient(permission) && stage.isAppOrigin(address)

  session.setPermissionRequestHandler((page, permission, answer, { requestingUrl }) =>
    answer(isGranted(permission, requestingUrl || page.getURL())),
  )
  // Without this, every page would be told that all is granted, and the names of the devices.
  session.setPermissionCheckHandler((_page, permission, origin, { requestingUrl }) =>
    isGranted(permission, requestingUrl || origin),
  )
}
