/** The local service alone. A port that was asked for by name is not exchanged for another. */
import { startService } from '../local/service/server'
import { FIRST_RUN_SETTINGS } from '../local/service/settings'
import { dataFolder, exitOnSignal, runOnce, SERVICE_PORT, SIGN_IN_HINT } from './command'

const folder = dataFolder('service-alone')
/**
 * An argument wins over the variable, and an empty one counts as not named.
 */
const named = process.argv[2] || process.env.ROVUZE_SERVICE_PORT

function refuse(reason: string): never {
  console.error(`${reason} Name another one: npm run service -- PORT`)
  process.exit(1)
}

async function start(): Promise<string> {
  const port = named ? Number(named) : SERVICE_PORT
  // Words become NaN and fail here with fractions, while 0 passes.
  if (!Number.isInteger(port) || port < 0 || port > 65_535) refuse(`"${named}" is no port.`)
  const service = await startService(port, { folder, settings: FIRST_RUN_SETTINGS })
  // The service may come up on another port than it was given. That ends the process only for a
  // named port, and 0 names none in particular.
  if (named && port !== 0 && service.port !== port) refuse(`Port ${port} is taken.`)
  console.log(`Local service: ${service.url} (${SIGN_IN_HINT})`)
  return `The local service is running already, at ${service.url}.`
}

exitOnSignal()
const running: Promise<string> = runOnce(folder, () => running).then(start)
await running
