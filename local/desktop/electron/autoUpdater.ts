/** The installer of macOS, to which the updater hands a package. This one looks at its signature, and installs nothing. */
import { EventEmitter } from 'node:events'
import type { AutoUpdater as ElectronAutoUpdater, FeedURLOptions } from 'electron'
import { app } from './app'
import { type Members, UNSIGNED } from './settings'

class AutoUpdater
  extends EventEmitter
  implements Members<ElectronAutoUpdater, 'setFeedURL' | 'checkForUpdates' | 'quitAndInstall'>
{
  private feed: FeedURLOptions = { url: '' }

  setFeedURL(feed: FeedURLOptions): void {
    this.feed = feed
  }

  checkForUpdates(): void {
    // Returns at once and tells the outcome as an event. The error handler is the second argument
    // of `then`, so an error thrown by a listener of `update-downloaded` isn't reported as a
    // failed package.
    this.takePackage().then(
      () => this.emit('update-downloaded'),
      (error: unknown) => this.emit('error', error),
    )
  }

  quitAndInstall(): void {
    console.log('[desktop] The update would be installed now.')
    app.quit()
  }

  /**
   * The feed answers with JSON that names the package's address. The package is then loaded whole
   * into memory and searched for the bytes that mark it as unsigned.
   */
  private async takePackage(): Promise<void> {
    const offer = await fetch(this.feed.url, { headers: this.feed.headers })
    const { url } = (await offer.json()) as { url: string }
    const content = Buffer.from(await (await fetch(url)).arrayBuffer())
    if (content.includes(UNSIGNED)) throw new Error(`Code signature at URL ${url} did not pass validation`)
  }
}

export const autoUpdater = new AutoUpdater()
