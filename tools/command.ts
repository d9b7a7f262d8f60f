/** What `npm start`, `npm run dev` and `npm run service` have in common. */
import { join } from 'node:path'
import { claimFolder } from './instance'

export const CLIENT_PORT = 8000
export const SERVICE_PORT = 8080
export const SIGN_IN_HINT = 'sign in with any address and the code 000000'

/** Where the commands keep what outlives them. */
export const dataFolder = (name: string): string => join(process.env.ROVUZE_DATA || '.cache', name)

/** Ends this process with one line when the same command runs already: two would overwrite each other's files. */
export async function runOnce(folder: string, answer: () => string | Promise<string>): Promise<void> {
  const line = await claimFolder(folder, answer)
  if (line === null) return
  console.log(line)
  process.exit(0)
}

/** Exits in good order on a signal, which by itself would skip the last save. */
export function exitOnSignal(cleanUp?: () => Promise<void> | undefined): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => void Promise.resolve(cleanUp?.()).finally(() => process.exit(0)))
  }
}
