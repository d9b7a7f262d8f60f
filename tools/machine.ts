import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { BROWSER_SETTING, findBrowser, hasSafari, SAFARI_SETTING } from './browser'

const isDebianRoot = (): boolean => existsSync('/etc/debian_version') && process.getuid?.() === 0

function aptInstall(packages: string[]): void {
  console.log(`Installing ${packages.join(', ')}…`)
  const options = { stdio: 'inherit' as const, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  execFileSync('apt-get', ['update', '-qq'], options)
  execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], options)
}

export const hasScreen = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** The browser that the client runs in. On Debian as root a missing one is installed. */
export function needBrowser(): string {
  if (!findBrowser() && isDebianRoot()) aptInstall(['chromium'])
  const browser = findBrowser()
  if (!browser) {
    console.error(`Install Chromium, Chrome or Edge, or name its program in ${BROWSER_SETTING}.`)
    process.exit(1)
  }
  return browser
}

/** For the journeys in Safari, or in its engine on a screen that nobody sees. */
export function needSafari(): void {
  if (!hasSafari() && isDebianRoot()) aptInstall(['webkit2gtk-driver', 'xvfb'])
  if (hasSafari()) return
  const wanted =
    process.platform === 'darwin'
      ? `run “safaridriver --enable” once, and set ${SAFARI_SETTING}=1`
      : 'they need WebKitWebDriver and Xvfb'
  console.log(`The journeys in Safari’s engine are left out: ${wanted}.`)
}
