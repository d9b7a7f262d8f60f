/** The client from its sources, renewed as they change, beside the local service. */
import { pathToFileURL } from 'node:url'
import { createServer } from 'vite'
import { startService } from '../local/service/server'
import { FIRST_RUN_SETTINGS } from '../local/service/settings'
import { LOCAL_CAPTCHA_SCRIPT, realServiceBase } from './clientBuild'
import { dataFolder, exitOnSignal, runOnce, SERVICE_PORT, SIGN_IN_HINT } from './command'

/**
 * Holds both the claim that keeps a second start away and the local service's data.
 */
const folder = dataFolder('service-dev')

async function start(): Promise<string> {
  if (!realServiceBase('development')) {
    const service = await startService(SERVICE_PORT, { folder, settings: FIRST_RUN_SETTINGS })
    // Set before Vite's server is created, which reads the environment as it starts.
    process.env.VITE_API_BASE_URL = service.url
    process.env.VITE_CAPTCHA_SCRIPT = `/@fs${pathToFileURL(LOCAL_CAPTCHA_SCRIPT).pathname}`
    console.log(`Local service: ${service.url} (${SIGN_IN_HINT})`)
  }
  const server = await createServer({ clearScreen: false, server: { strictPort: false } })
  await server.listen()
  server.printUrls()
  // Told to a second start. The port may have moved, so the address comes from the server itself.
  return `The development server is running already, at ${server.resolvedUrls?.local[0]}.`
}

exitOnSignal()
/**
 * The answer refers to `running` before it has a value, which works because it is read only when
 * asked for. A second start then waits until this one is up.
 */
const running: Promise<string> = runOnce(folder, () => running).then(start)
await running
