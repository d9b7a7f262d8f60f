/** Harness mode: a run that is driven by a prepared audio file. */
import { readFile } from 'node:fs/promises'
import { basename, extname, resolve } from 'node:path'
import type { HarnessAudioFile, HarnessConfig } from '@shared/desktop/stage'

const MIME_TYPES: Record<string, string> = {
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.ogg': 'audio/ogg',
  '.webm': 'audio/webm',
}

/**
 * Reads the environment at each call unless one is passed in. Only the exact text "true" switches
 * the mode on; "1" or "TRUE" does not.
 */
const isHarnessMode = ({ HARNESS_MODE, WEB_HARNESS_MODE } = process.env): boolean =>
  HARNESS_MODE === 'true' || WEB_HARNESS_MODE === 'true'

/**
 * Null unless the mode is on and a file is named. An empty first variable falls through to the
 * second, and a relative path is resolved against the working directory.
 */
function harnessAudioPath(env = process.env): string | null {
  const path = env.DESKTOP_HARNESS_AUDIO_FILE || env.WEB_DESKTOP_HARNESS_AUDIO_FILE
  return isHarnessMode(env) && path ? resolve(path) : null
}

/**
 * Joins with "&" if a query is there already: "/a?x=1" becomes "/a?x=1&harness=1", and "/a"
 * becomes "/a?harness=1".
 */
export const appendHarnessFlag = (address: string): string =>
  isHarnessMode() ? `${address}${address.includes('?') ? '&' : '?'}harness=1` : address

export function getHarnessConfig(): HarnessConfig {
  const path = harnessAudioPath()
  // The page learns the file's name but not its folder.
  return {
    enabled: isHarnessMode(),
    audioFileConfigured: path !== null,
    audioFileName: path && basename(path),
  }
}

/**
 * Null means that no file is configured; a configured file that cannot be read makes the promise
 * reject. An extension missing from the table, ".wav" among them, is reported as audio/wav, and
 * ".MP3" is found because of the lower-casing.
 */
export async function readHarnessAudioFile(): Promise<HarnessAudioFile | null> {
  const path = harnessAudioPath()
  if (!path) return null
  return {
    fileName: basename(path),
    mimeType: MIME_TYPES[extname(path).toLowerCase()] ?? 'audio/wav',
    data: new Uint8Array(await readFile(path)),
  }
}
