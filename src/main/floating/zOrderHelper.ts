/** On Windows other windows can push one that is "always on top" down. A helper program pushes it back. */
import { type ChildProcess, spawn } from 'node:child_process'
import type { BrowserWindow } from 'electron'
import { isWindows } from '@shared/systemName'
import { resolveWindowsHelper } from '../device/nativeParts'

const PROGRAM = 'rovuze-win-pip-z-order-helper.exe'
const TAG = '[desktopPip] Windows PiP z-order helper'

const decimalOf = (handle: Buffer): string =>
  String(handle.length >= 8 ? handle.readBigUInt64LE() : handle.readUInt32LE())

export function createZOrderHelper() {
  let running: ChildProcess | null = null

  function launch(window: BrowserWindow): ChildProcess {
    const args = [decimalOf(window.getNativeWindowHandle()), String(process.pid)]
    const child = spawn(resolveWindowsHelper(PROGRAM), args, { stdio: 'ignore', windowsHide: true })
    const forget = (): void => {
      if (running === child) running = null
    }
    child.on('error', (error) => {
      forget()
      console.warn(`${TAG} failed:`, error)
    })
    child.on('exit', (code) => {
      forget()
      if (code) console.warn(`${TAG} exited:`, code)
    })
    return child
  }

  return {
    start(window: BrowserWindow): void {
      if (!isWindows || running || window.isDestroyed()) return
      try {
        running = launch(window)
      } catch (error) {
        console.warn(`${TAG} unavailable:`, error)
      }
    },
    stop(): void {
      running?.kill()
      running = null
    },
  }
}
