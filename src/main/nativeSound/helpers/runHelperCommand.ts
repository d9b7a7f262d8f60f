import { execFile } from 'node:child_process'

interface HelperOutput {
  stdout: string
  stderr: string
}

/**
 * Runs a helper that does one thing and ends; it has started when this returns. A failure says what the
 * helper said, because the client looks for its phrases.
 */
export function runHelperCommand(program: string, args: string[]): Promise<HelperOutput> {
  return new Promise((resolve, reject) => {
    const child = execFile(program, args, { windowsHide: true }, (error, stdout, stderr) => {
      if (error) reject(new Error(stderr.trim() || stdout.trim() || error.message, { cause: error }))
      else resolve({ stdout, stderr })
    })
    child.stdin?.end()
  })
}
