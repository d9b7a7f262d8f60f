import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { app } from 'electron'
import { systemName } from '@shared/systemName'
import { shellVersionName } from '@shared/desktop/shellVersion'

const INF = 'rovuzevmic.inf'
const FOLDER = 'win-virtual-mic-driver'

/**
 * The entry file of the signed driver package. It is installed with an administrator's rights, so an installed
 * application takes its own package only, never one that lies in the working directory.
 */
export function findVirtualMicDriverInf(
  resources: string | undefined = process.resourcesPath,
  isPackaged = app.isPackaged,
): string | null {
  const places = resources ? [join(resources, FOLDER, INF)] : []
  if (!isPackaged) {
    places.push(
      resolve('desktop-build', FOLDER, 'current', INF),
      resolve('release', shellVersionName(systemName), FOLDER, INF),
      resolve('native', FOLDER, 'build', 'Release', 'x64', 'RovuzeVirtualMic', INF),
    )
  }
  return places.find(existsSync) ?? null
}
