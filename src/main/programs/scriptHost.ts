/**
 * Runs a command-line script of ours in a process of Electron's. Such a process has no standard input, and the
 * last of its output may be lost as it ends, so both go over the port to the shell, and so does the exit code.
 */
import { Readable, Writable } from 'node:stream'
import { pathToFileURL } from 'node:url'

/** A piece of input; null is its end. */
export type MessageToScript = Uint8Array | null
/** A wish for the next piece, a piece of output, or the exit code. */
export type MessageFromScript = 'next' | Uint8Array | number

const { parentPort } = process
const tell = (message: MessageFromScript): void => parentPort.postMessage(message)

const stdin = new Readable({ read: () => tell('next') })
parentPort.on('message', ({ data }) => void stdin.push(data as MessageToScript))

const stdout = new Writable({
  write(bytes: Uint8Array, _encoding, done) {
    tell(bytes)
    done()
  },
})

Object.defineProperties(process, { stdin: { value: stdin }, stdout: { value: stdout } })
// The shell ends the process once it has read this far.
process.exit = (code) => tell(Number(code ?? process.exitCode ?? 0)) as never

// From here on the arguments are those that Node.js itself would give the script.
process.argv.splice(1, 1)
import(pathToFileURL(process.argv[1]!).href).catch((error: unknown) => {
  console.error(error)
  process.exit(1)
})
