/** The system around the application. */
import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import type {
  Clipboard,
  ClipboardItem as ElectronClipboardItem,
  DesktopCapturer,
  DesktopCapturerSource,
  MenuItemConstructorOptions,
  NativeImage,
  SaveDialogOptions,
  SaveDialogReturnValue,
  Shell,
  SystemPreferences,
} from 'electron'
import { type HostMessage, hostSettings, type Members, type SaveDialogAnswer } from './settings'
import { BrowserWindow } from './window'

/**
 * A platform that isn't listed falls back to `xdg-open`. The target is added as the last argument.
 */
const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

/**
 * Settles as soon as the opener has started, and rejects if it can't be started. Whether the
 * opener then manages to open the target isn't known here.
 */
async function openWithSystem(target: string): Promise<void> {
  if (!hostSettings.openLinks) return
  const [program = 'xdg-open', ...args] = OPENERS[process.platform] ?? []
  await new Promise<void>((resolve, reject) => {
    // The opener runs in a group of its own, shares no streams and is let go of by `unref`, so it
    // neither ends with the shell nor keeps the shell running.
    const child = spawn(program, [...args, target], { detached: true, stdio: 'ignore' })
    child.once('error', reject)
    child.once('spawn', resolve)
    child.unref()
  })
}

/**
 * `process.send` exists only in a process that was started with a message channel; without one the
 * message is dropped.
 */
const tellStarter = (message: HostMessage): void => void process.send?.(message)

export const shell: Members<Shell, 'openExternal' | 'openPath' | 'showItemInFolder'> = {
  openExternal(address) {
    tellStarter({ openedAddress: address })
    return openWithSystem(address)
  },
  openPath(path) {
    tellStarter({ openedPath: path })
    // Electron's `openPath` doesn't reject: it gives an empty text for success and the error's
    // text for a failure, which `String` makes here.
    return openWithSystem(path).then(() => '', String)
  },
  /** Opens the folder; the file isn't selected in it. */
  showItemInFolder(path) {
    tellStarter({ shownItem: path })
    // The caller gets no promise, so a failure has to be caught here or it would go unhandled.
    openWithSystem(dirname(path)).catch((error: unknown) => console.warn('[desktop]', error))
  },
}

let lastDialog = 0

/** A browser's own dialog tells no path, so whoever started the application answers. */
export const dialog = {
  showSaveDialog: (_window: unknown, options: SaveDialogOptions): Promise<SaveDialogReturnValue> =>
    new Promise((resolve) => {
      const id = ++lastDialog
      // Each open dialog has a listener of its own on the one channel. It passes over the answers
      // to others and takes itself off once its own has come.
      const hear = ({ dialogId, filePath }: SaveDialogAnswer): void => {
        if (dialogId !== id) return
        process.off('message', hear)
        // A path of null counts as canceled and becomes an empty text, since the result's
        // `filePath` is a string.
        resolve({ canceled: !filePath, filePath: filePath ?? '' })
      }
      process.on('message', hear)
      tellStarter({ saveDialog: { id, options } })
    }),
}

type ClipboardParts = ConstructorParameters<typeof ElectronClipboardItem>[0]

/**
 * Just keeps the parts; they are awaited when `clipboard.write` takes them.
 */
export class ClipboardItem {
  constructor(readonly parts: ClipboardParts) {}
}

/** The browser writes to the system's clipboard for the page that has the bridge. */
async function writeFromPage(expression: string): Promise<void> {
  // The first window with a bridge script will do, whether or not it has the focus;
  // `runBesidePage` makes up for that.
  const window = BrowserWindow.getAllWindows().find(({ webContents }) => webContents.preload)
  if (!window) throw new Error('No window can reach the clipboard')
  await window.webContents.runBesidePage(expression)
}

export const clipboard = {
  // `JSON.stringify` turns the text into a literal of the script, so quotes and line breaks in it
  // can't end the expression early.
  writeText: (text: string): Promise<void> =>
    writeFromPage(`navigator.clipboard.writeText(${JSON.stringify(text)})`),

  async write(items: ClipboardItem[]): Promise<void> {
    for (const { parts } of items) {
      const image = await parts['image/png']
      if (!(image instanceof Blob)) throw new Error('Only images can be written')
      const base64 = Buffer.from(await image.arrayBuffer()).toString('base64')
      // The script is text, so the bytes travel as base64, and `atob` gives back one letter for
      // each byte. Drawing the picture anew makes a PNG of it, whatever format the browser has
      // decoded.
      await writeFromPage(`(async () => {
        const bytes = Uint8Array.from(atob('${base64}'), (letter) => letter.charCodeAt(0))
        const picture = await createImageBitmap(new Blob([bytes]))
        const canvas = new OffscreenCanvas(picture.width, picture.height)
        canvas.getContext('2d').drawImage(picture, 0, 0)
        const png = await canvas.convertToBlob({ type: 'image/png' })
        await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
      })()`)
    }
  },
} satisfies Members<Omit<Clipboard, 'write'>, 'writeText'> & { write(items: ClipboardItem[]): Promise<void> }

const PNG_START = Buffer.from('89504e470d0a1a0a', 'hex')
const JPEG_START = Buffer.from('ffd8ff', 'hex')

/** Knows a picture by how it begins; the browser decodes it when it is used. */
function createFromBuffer(bytes: Buffer): Members<NativeImage, 'isEmpty' | 'toPNG'> {
  // A buffer shorter than a beginning gives a shorter slice, which doesn't equal it, so empty
  // bytes count as no picture.
  const isPicture = [PNG_START, JPEG_START].some((start) => bytes.subarray(0, start.length).equals(start))
  return { isEmpty: () => !isPicture, toPNG: () => bytes }
}
export const nativeImage = { createFromBuffer }

/**
 * The one source bears the id of the display in `screen`, 0, as text. Asking for windows alone
 * gives an empty list.
 */
export const desktopCapturer: Members<DesktopCapturer, 'getSources'> = {
  getSources: async ({ types }) =>
    types.includes('screen')
      ? [{ id: 'screen:0:0', name: 'Entire screen', display_id: '0' } as DesktopCapturerSource]
      : [],
}

/**
 * Fixed answers that agree with each other; the system isn't asked.
 */
export const systemPreferences: Members<SystemPreferences, 'getMediaAccessStatus' | 'askForMediaAccess'> = {
  getMediaAccessStatus: () => 'granted',
  askForMediaAccess: async () => true,
}

/** The browser's windows have no menu to replace, and one of their own under the right mouse button. */
export const Menu = {
  // The template is handed back as it came, without the defaults that Electron would fill in.
  buildFromTemplate: (template: MenuItemConstructorOptions[]) => ({ items: template, popup(): void {} }),
  setApplicationMenu(): void {},
}
