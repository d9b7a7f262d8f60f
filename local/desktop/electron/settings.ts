import type { SaveDialogOptions } from 'electron'

/** How `startDesktop` tells the shell's process which browser it gets. */
export interface HostSettings {
  headless: boolean
  browserArgs: string[]
  /** Hand addresses to the system, not only to the record of them. */
  openLinks: boolean
  /** Origins of the outside world that the shell's own requests find at another one. */
  servedLocally: Record<string, string>
  /** Holds the built shell, and the user's data when they aren't to be kept. It goes with the process. */
  temporaryFolder?: string
}

/** What the shell's process tells whoever started it. */
export interface HostMessage {
  openedAddress?: string
  openedPath?: string
  shownItem?: string
  saveDialog?: { id: number; options: SaveDialogOptions }
}

export interface SaveDialogAnswer {
  dialogId: number
  filePath: string | null
}

/** An update that holds this text counts as one that its publisher hasn't signed. */
export const UNSIGNED = 'not signed by its publisher'

export const HOST_SETTINGS = 'ROVUZE_DESKTOP_HOST'

export const hostSettings: HostSettings = {
  headless: false,
  browserArgs: [],
  openLinks: true,
  servedLocally: {},
  ...(JSON.parse(process.env[HOST_SETTINGS] ?? '{}') as Partial<HostSettings>),
}

export const argument = (name: string): string | undefined =>
  process.argv.find((text) => text.startsWith(`--${name}=`))?.slice(name.length + 3)

/** What a member of Electron's takes and gives; where it gives itself, what ours gives doesn't matter. */
export type Members<Of, Names extends keyof Of> = {
  [Name in Names]: Of[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer extends Of ? unknown : Answer
    : Of[Name]
}
