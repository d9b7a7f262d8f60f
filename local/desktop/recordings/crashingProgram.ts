/** Takes a recording through its life, and says each step before it begins it and each length once it is acknowledged. */
import { existsSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { openStorage, OWNER, SCOPE, soundAt } from './openStorage'

const CHUNK_BYTES = 16_000

const [root = '', task, chunks] = process.argv.slice(2)
const taskId = Number(task)
/**
 * Writes synchronously, so the line is out before the next step begins and a kill can't take it
 * back.
 */
const say = (step: string | number): number => writeSync(1, `${step}\n`)
const storage = openStorage(root)

await storage.setAutoSave(SCOPE, true)
say('recording')
const handle = await storage.sessions.begin(SCOPE, taskId, OWNER)
try {
  for (let at = 0; at < Number(chunks) * CHUNK_BYTES; at += CHUNK_BYTES) {
    await storage.sessions.append(handle, soundAt(at, CHUNK_BYTES), OWNER)
    // Said only after the append resolves: the first chunk gives 16000, the total so far and not
    // the chunk's own size.
    say(at + CHUNK_BYTES)
  }
} catch (error) {
  say(`refused: ${String(error)}`)
  // Finishing may fail on the same full disk; that is said as well, and the program still ends
  // with code 0.
  await storage.sessions.finish(handle, OWNER).catch(() => say('not finished'))
  process.exit(0)
}
say('finishing')
await storage.sessions.finish(handle, OWNER)
const { id } = (await storage.list(SCOPE)).find((row) => row.taskId === taskId)!
const folder = await storage.folder(SCOPE)
say('archiving')
await storage.markTaskEnded(SCOPE, taskId)
while (!existsSync(join(folder, `${id}.m4a`))) await sleep(1)
// From here both files exist, until the WAV disappears.
say('committing')
while (existsSync(join(folder, `${id}.wav`))) await sleep(1)
say('deleting')
await storage.deleteRecordings(SCOPE, [id])
say('done')
