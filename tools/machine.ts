import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { BROWSER_SETTING, findBrowser } from './browser'

const isDebianRoot = (): boolean => existsSync('/etc/debian_version') && process.getuid?.() === 0

function aptInstall(packages: string[]): void {
  console.log(`Installing ${packages.join(', ')}…`)
  const options = { stdio: 'inherit' as const, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  execFileSync('apt-get', ['update', '-qq'], options)
  execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], options)
}

const has = (program: string): boolean => spawnSync('which', [program]).status === 0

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

/** A screen that nobody sees, for windows on a machine without one. */
export function needHiddenScreen(): boolean {
  if (!has('Xvfb') && isDebianRoot()) aptInstall(['xvfb'])
  return has('Xvfb')
}
