import { createServer } from 'vite'
import { startService } from '../local/service/server'

/** The client from its sources, renewed as they change, beside the local service. */
const service = await startService(8080)
process.env.VITE_API_BASE_URL ??= service.url
const server = await createServer()
await server.listen()
server.printUrls()
