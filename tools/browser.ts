import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Setting that names the browser's program, for machines where it is not on the PATH. */
export const BROWSER_SETTING = 'ROVUZE_BROWSER'

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'msedge',
]

const USUAL_PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((root) => {
    const folder = process.env[root]
    return folder
      ? [
          join(folder, 'Google/Chrome/Application/chrome.exe'),
          join(folder, 'Microsoft/Edge/Application/msedge.exe'),
        ]
      : []
  }),
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false // not there, or not ours to run
  }
}

function findOnPath(names: string[]): string | undefined {
  const extension = process.platform === 'win32' ? '.exe' : ''
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap((name) => folders.map((folder) => join(folder, name + extension))).find(isProgram)
}

/** The installed Chromium, Chrome or Edge; undefined when there is none. */
export const findBrowser = (): string | undefined =>
  process.env[BROWSER_SETTING] || findOnPath(NAMES) || USUAL_PLACES[process.platform]?.find(isProgram)

/** Says that this Mac's Safari may be driven, which `safaridriver --enable` has to allow first. */
export const SAFARI_SETTING = 'ROVUZE_SAFARI'

/** Whether Safari can be driven here, or its engine on a screen of its own. */
export const hasSafari = (): boolean =>
  process.platform === 'darwin'
    ? Boolean(process.env[SAFARI_SETTING])
    : Boolean(findOnPath(['WebKitWebDriver']) && findOnPath(['Xvfb']))
