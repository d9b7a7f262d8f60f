import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'

export interface UplinkBenchServer {
  socketUrl: string
  close(): Promise<void>
}

/**
 * What the fine clock needs to become the wall clock, which only counts whole milliseconds. Whoever waits
 * for the next one to begin may notice it late, so the earliest of several counts.
 */
function readClockOffset(): number {
  const offsets = Array.from({ length: 50 }, () => {
    const before = Date.now()
    while (Date.now() === before) continue
    return Date.now() - performance.now()
  })
  return Math.max(...offsets)
}

/** A service that runs every task at once and answers each frame of sound with the time of its arrival. */
export async function startUplinkBenchServer(): Promise<UplinkBenchServer> {
  const clockOffset = readClockOffset()
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('connection', (socket) => {
    let index = 0
    socket.on('message', (data, isBinary) => {
      const receivedAtMs = performance.now() + clockOffset
      if (isBinary) {
        socket.send(JSON.stringify({ index, receivedAtMs }))
        index += 1
        return
      }
      const { action } = JSON.parse(String(data))
      if (action === 'start') {
        socket.send(JSON.stringify({ action: 'start_response', data: { status: 'running' } }))
      } else if (action === 'ping') {
        socket.send(JSON.stringify({ action: 'pong' }))
      }
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('listening', resolve)
    server.once('error', reject)
  })
  return {
    socketUrl: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((resolve) => {
        for (const socket of server.clients) socket.terminate()
        server.close(() => resolve())
      }),
  }
}
