import { once } from 'node:events'
import type { AddressInfo, Server } from 'node:net'

const NEIGHBOURS_TRIED = 20
/** Windows answers EACCES for the ports that it has reserved. */
const TAKEN = ['EADDRINUSE', 'EACCES']

/** Listens on this machine only, at the wanted port or the next free one, and tells which. 0 is any port. */
export async function listen(server: Server, wanted: number): Promise<number> {
  for (let port = wanted; ; port += 1) {
    const isLastTry = port >= Math.min(wanted + NEIGHBOURS_TRIED, 65_536)
    try {
      await once(server.listen(isLastTry ? 0 : port, '127.0.0.1'), 'listening')
      return (server.address() as AddressInfo).port
    } catch (error) {
      if (isLastTry || !TAKEN.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    }
  }
}
