/**
 * recording-m4a OUTPUT                      encodes 16 kHz mono PCM from standard input into the empty file
 * recording-m4a --publish TEMPORARY FINAL   replaces a file durably
 * recording-m4a --sync FILE                 puts a file on stable storage
 * recording-m4a --validate M4A SAMPLES      ends with 2 when it is not a whole recording of that many samples
 * recording-m4a --peaks M4A                 writes its waveform peaks to standard output
 *
 * The shell deletes the original sound once this has ended with 0.
 */
import { publish, sync, withFile } from './files'
import { readSummary } from './summaryBox'
import { transcode } from './transcode'

const EXIT = { done: 0, failed: 1, invalid: 2 }

async function validate(path: string, samples: string): Promise<number> {
  if (!/^\d+$/.test(samples)) throw new Error(`Not a sample count: ${samples}`)
  const summary = await withFile(path, 'read', readSummary)
  return summary?.samples === Number(samples) ? EXIT.done : EXIT.invalid
}

async function printPeaks(path: string): Promise<void> {
  const summary = await withFile(path, 'read', readSummary)
  if (!summary) throw new Error('The file is damaged, or was not written by this program')
  await new Promise<void>((resolve, reject) =>
    process.stdout.write(summary.peaks, (error) => (error ? reject(error) : resolve())),
  )
}

async function run([command = '', ...args]: string[]): Promise<number> {
  const [first = '', second = ''] = args
  const is = (name: string, count: number): boolean => command === name && args.length === count
  if (is('--validate', 2)) return validate(first, second)
  if (is('--publish', 2)) await publish(first, second)
  else if (is('--sync', 1)) await sync(first)
  else if (is('--peaks', 1)) await printPeaks(first)
  else if (/^[^-]/.test(command) && args.length === 0) await transcode(process.stdin, command)
  else throw new Error('Unknown command line')
  return EXIT.done
}

// Should the work ever stall until nothing is left to wait for, that must not look like success.
process.exitCode = EXIT.failed
run(process.argv.slice(2)).then(
  (code) => process.exit(code),
  (error: unknown) => {
    console.error(error instanceof Error ? error.message : error)
    process.exit(EXIT.failed)
  },
)
