import { mkdirSync } from 'node:fs'
import { loadEnv } from 'vite'
import { startDesktop } from '../local/desktop'
import { startService } from '../local/service/server'
import { buildClient, LOCAL_API_BASE } from './clientBuild'
import { serveClient } from './clientServer'
import { needBrowser } from './machine'

const CLIENT_PORT = 8000
const SERVICE_PORT = 8080
const PROFILE = '.cache/desktop'

const hasScreen = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** The base of a real service, when a setting names one; the local service stands in otherwise. */
const chosenBase = { ...loadEnv('production', process.cwd(), 'VITE_'), ...process.env }.VITE_API_BASE_URL

const apiBase = chosenBase || LOCAL_API_BASE
const [service] = await Promise.all([chosenBase ? null : startService(SERVICE_PORT), buildClient(apiBase)])
const client = await serveClient(CLIENT_PORT, apiBase)
if (service) console.log('Local service: sign in with any address and the code 000000.')

if (hasScreen()) {
  needBrowser()
  mkdirSync(PROFILE, { recursive: true })
  const desktop = await startDesktop({ appUrl: client.url, userData: PROFILE })
  console.log(`Rovuze is open in its window, and at ${client.url} in a browser.`)
  await desktop.exited
  await Promise.all([client.close(), service?.close()])
} else {
  console.log(`There is no display here. Open ${client.url} in a browser.`)
}
