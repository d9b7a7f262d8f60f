/*
 * Starts the service and prints its address; the port comes from the first argument, else from the
 * environment variable, else it is 8080.
 */
import { startService } from './server'

const DEFAULT_PORT = 8080

const service = await startService(Number(process.argv[2] ?? process.env.ROVUZE_SERVICE_PORT ?? DEFAULT_PORT))
console.log(`Local service: ${service.url} (sign in with any address and the code 000000)`)
