/** What the services of the shell work with. */
import type { BrowserWindow } from 'electron'
import type { Channels } from './channels'
import type { NativeCapture } from './nativeSound/capture'
import type { RuntimeStage } from './stage/runtimeStage'
import type { ShellWindows } from './window/shellWindows'

/** The recordings that a window owns must be finished before it goes. A window is known by its page's id. */
export interface RecordingService {
  hasOwner(pageId: number): boolean
  /** Lets the page finish its recordings; settles after 5 s at the latest. */
  flushWindow(window?: BrowserWindow): Promise<void>
  finishOwner(pageId?: number): Promise<void>
}

/** A helper that must not outlive the shell. */
export interface QuitStop {
  warning: string
  stop(): unknown
}

export interface Shell {
  readonly stage: RuntimeStage
  readonly windows: ShellWindows
  readonly channels: Channels
  /** Null until the platform is ready. */
  recordings: RecordingService | null
  readonly quitStops: QuitStop[]
  /** What helpers capture for the main window's page. */
  readonly captures: Pick<NativeCapture<unknown>, 'stop'>[]
}

/** One feature of the shell: it hangs its channels on the registry while the shell loads. */
export type ShellService = (shell: Shell) => void
