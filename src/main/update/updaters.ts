/** The updater of each system, made stricter: what it calls downloaded is a package that may be installed. */
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { autoUpdater } from 'electron'
import { MacUpdater, NsisUpdater, type UpdateDownloadedEvent } from 'electron-updater'
import { errorText } from '../errorText'
import { verifyUpdateCodeSignature } from './signature'

/** The client knows this code, and offers to install the update by hand. */
const invalidSignature = (reason: string): Error =>
  Object.assign(new Error(`The update is not signed by the application owner: ${reason}`), {
    code: 'ERR_UPDATER_INVALID_SIGNATURE',
  })

export class WindowsUpdater extends NsisUpdater {
  constructor() {
    super()
    this.verifyUpdateCodeSignature = (publishers, path) => verifyUpdateCodeSignature(publishers, path)
    // Such an installer fetches its package by itself, and that one's signature isn't checked.
    this.disableWebInstaller = true
  }

  /** An application that was not signed itself names no publisher, and the updater would then check nothing. */
  override async downloadUpdate(): Promise<string[]> {
    const installation = await readFile(this.app.appUpdateConfigPath, 'utf8')
    if (!/^publisherName:/m.test(installation)) throw invalidSignature('this application has no publisher')
    return super.downloadUpdate()
  }
}

/**
 * Here the system installs, and checks the package first. The updater calls the package downloaded before that,
 * and an installation that is asked for after a refusal would never begin.
 */
export class SystemUpdater extends MacUpdater {
  private accepted: Promise<unknown> = Promise.resolve()

  /** `onInstallFailed`: all windows are closed by then, so nobody would learn of it. */
  constructor(private readonly onInstallFailed: () => void) {
    super()
  }

  override async downloadUpdate(): Promise<string[]> {
    try {
      const files = await super.downloadUpdate()
      await this.accepted
      return files
    } catch (error) {
      const reason = errorText(error)
      throw /did not pass validation/i.test(reason) ? invalidSignature(reason) : error
    }
  }

  override quitAndInstall(): void {
    autoUpdater.once('error', this.onInstallFailed)
    super.quitAndInstall()
  }

  /** Called right before the package is handed to the system. */
  protected override dispatchUpdateDownloaded(event: UpdateDownloadedEvent): void {
    this.accepted = once(autoUpdater, 'update-downloaded').then(() => super.dispatchUpdateDownloaded(event))
    this.accepted.catch(() => undefined) // the download fails with it
  }
}
