/** One process at a time works in a folder. A socket is the lock: unlike a file, it can't outlive its owner. */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'

const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException).code

function socketOf(folder: string): string {
  const name = `rovuze-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)
}

/**
 * Claims the folder until the process ends, and gives null. When another process has it, gives the line
 * that this one's `answerLaterStart` has for the user.
 */
export async function claimFolder(
  folder: string,
  answerLaterStart: () => string | Promise<string>,
): Promise<string | null> {
  const path = socketOf(folder)
  const server = createServer(async (socket) => {
    // The later start was ended before it got its answer.
    socket.on('error', () => socket.destroy())
    socket.end(await answerLaterStart())
  })
  try {
    await once(server.listen(path).unref(), 'listening')
    return null
  } catch (error) {
    if (codeOf(error) !== 'EADDRINUSE') throw error
  }
  try {
    const answer = await text(connect(path))
    if (answer) return answer
  } catch (error) {
    if (!['ECONNREFUSED', 'ECONNRESET', 'ENOENT'].includes(codeOf(error) ?? '')) throw error
  }
  // Its owner has ended and left the socket's name behind.
  if (process.platform !== 'win32') rmSync(path, { force: true })
  return claimFolder(folder, answerLaterStart)
}
