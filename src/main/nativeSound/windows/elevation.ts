/** Runs a program with an administrator's rights: the system asks the user first. */
import { execFile } from 'node:child_process'
import { powerShellPath } from '../../device/hardwareId'

const LIMIT_MS = 300_000

/** How PowerShell marks that the program was not started. */
export const ELEVATION_ERROR = 'ROVUZE_ELEVATION_ERROR: '
/** How the shell marks that PowerShell was not started, or was ended. */
export const LAUNCH_FAILURE = 'powershell launch failed: '

interface ElevatedRun {
  exitCode: number | null
  errorText: string
}

/** One argument as the usual reading of Windows command lines gives it back. */
function quoteWindowsArgument(argument: string): string {
  if (argument && !/[\s"]/.test(argument)) return argument
  const escaped = argument.replaceAll(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')
  return `"${escaped}"`
}

/** PowerShell also takes typographic single quotes for the end of a text. */
const quotePowerShellString = (text: string): string =>
  `'${text.replaceAll(/['\u2018\u2019\u201A\u201B]/g, '$&$&')}'`

export function elevatedCommand(program: string, args: string[]): string {
  const file = quotePowerShellString(program)
  const list = quotePowerShellString(args.map(quoteWindowsArgument).join(' '))
  const marker = quotePowerShellString(ELEVATION_ERROR)
  return [
    'try { [Console]::OutputEncoding = [System.Text.Encoding]::UTF8 } catch { }',
    "$ErrorActionPreference = 'Stop'",
    '$code = 0',
    `try { $started = Start-Process -FilePath ${file} -ArgumentList ${list} -Verb RunAs -Wait -PassThru` +
      ' -WindowStyle Hidden; $code = $started.ExitCode }' +
      ' catch { $failure = $_.Exception; $message = $failure.Message;' +
      ' while ($failure -and -not $code) { $code = $failure.NativeErrorCode; $failure = $failure.InnerException };' +
      ' if (-not $code) { $code = 1 };' +
      ` [Console]::Error.WriteLine(${marker} + $message) }`,
    'exit $code',
  ].join('; ')
}

/** Never fails: how it went is in the result. */
export function runElevated(program: string, args: string[]): Promise<ElevatedRun> {
  const command = elevatedCommand(program, args)
  const options = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', command]
  return new Promise((resolve) => {
    execFile(
      powerShellPath(),
      options,
      { windowsHide: true, timeout: LIMIT_MS },
      (error, _output, errorText) => {
        const text = errorText.trim()
        if (!error) return resolve({ exitCode: 0, errorText: text })
        if (typeof error.code === 'number') return resolve({ exitCode: error.code, errorText: text })
        const reason = error.code ?? (error.killed ? 'timeout' : 'error')
        const lines = [text, LAUNCH_FAILURE + reason].filter(Boolean)
        resolve({ exitCode: null, errorText: lines.join('\n') })
      },
    )
  })
}
