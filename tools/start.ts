/*
 * Builds the client, serves it on this machine and opens the desktop shell on it. A local service
 * is started only where no real one is configured. Without a display it stops at the served
 * address. A second start is answered from the result of the first, and closing the window ends
 * the process.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { launchShell, startDesktop, type Desktop } from '../local/desktop'
import { startService } from '../local/service/server'
import { FIRST_RUN_SETTINGS } from '../local/service/settings'
import { buildClient, CLIENT_DIST, LOCAL_API_BASE, realServiceBase } from './clientBuild'
import { serveClient, type ClientServer } from './clientServer'
import { CLIENT_PORT, dataFolder, exitOnSignal, runOnce, SERVICE_PORT, SIGN_IN_HINT } from './command'
import { hasScreen, needBrowser } from './machine'

const PROFILE = dataFolder('desktop')
const SERVICE_DATA = dataFolder('service')
const PORT_FILE = dataFolder('client-port')

interface Running {
  url: string
  desktop: Desktop | null
}

/** A browser keeps sign-in and recordings by port, so the client stays on the one that it had last. */
async function serveOnLastPort(apiBase: string, cnBase?: string): Promise<ClientServer> {
  const last = existsSync(PORT_FILE) ? Number(readFileSync(PORT_FILE, 'utf8')) : 0
  // A missing or empty file gives 0 and a damaged one NaN. Both fail here, and the client asks for
  // CLIENT_PORT.
  const hadOne = Number.isInteger(last) && last > 0 && last < 65_536
  const client = await serveClient(hadOne ? last : CLIENT_PORT, apiBase, CLIENT_DIST, cnBase)
  // Stores the port that was really obtained, so after a move the next start asks for the new one.
  writeFileSync(PORT_FILE, String(client.port))
  if (hadOne && client.port !== last) {
    console.log(`Port ${last} is taken, so the client moves to ${client.port}, where you sign in again.`)
  }
  return client
}

async function start(): Promise<Running> {
  mkdirSync(PROFILE, { recursive: true })
  const realBase = realServiceBase('production')
  await buildClient(realBase ?? LOCAL_API_BASE, { quiet: true })
  const apiBase =
    realBase ?? (await startService(SERVICE_PORT, { folder: SERVICE_DATA, settings: FIRST_RUN_SETTINGS })).url
  const hasTwoRegions = !realBase && process.env.ROVUZE_TWO_REGIONS
  const cn = hasTwoRegions
    ? await startService(0, { folder: dataFolder('service-cn'), settings: FIRST_RUN_SETTINGS })
    : undefined
  const { url } = await serveOnLastPort(apiBase, cn?.url)
  if (!realBase) console.log(`Local service: ${apiBase} (${SIGN_IN_HINT})`)
  // This comes before needBrowser, so a machine without a display gets its address without that
  // step.
  if (!hasScreen()) {
    console.log(`There is no display here. Open ${url} in a browser.`)
    return { url, desktop: null }
  }
  needBrowser()
  const desktop = await startDesktop({ appUrl: url, userData: PROFILE })
  console.log(`Rovuze is open in its window, and at ${url} in a browser.`)
  return { url, desktop }
}

async function answerSecondStart(): Promise<string> {
  // A second start that comes during the build waits here until the first has its address.
  const { url, desktop } = await running
  if (!desktop) return `Rovuze is running already, at ${url}.`
  // A second shell on the same profile brings the first one's window to the front, and ends.
  const second = await launchShell({ appUrl: url, userData: PROFILE })
  await second.exited
  return `Rovuze is open already: in its window, and at ${url} in a browser.`
}

const running = runOnce(PROFILE, answerSecondStart).then(start)
/**
 * Set before the handler is registered, so a signal during the start finds null and has no window
 * to close.
 */
let openWindow: Desktop | null = null
exitOnSignal(() => openWindow?.close())
openWindow = (await running).desktop
if (openWindow) {
  await openWindow.exited
  // Servers that are still listening would keep Node alive after the window has gone.
  process.exit(0)
}
