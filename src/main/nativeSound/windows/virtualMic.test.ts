/*
 * Tests the installation and the status of the virtual microphone with the system, the driver
 * package and child processes replaced. One mocked execFile plays two programs: the helper, which
 * prints a status, and the elevated installer, which can leave a report in a result file. Tests
 * steer both through the shared machine object, whose status, package and installer are set back
 * before each test. Some go through the served shell calls, others straight to the functions that
 * map errors, build the status or quote the elevated command.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { WindowsVirtualMicInstallResult } from '@shared/desktop/virtualMic'
import { SHELL_CALL } from '@shared/shellCalls'
import { serveWindowsSound } from '../../services/windowsSound'
import { serveAlone } from '../testing/fakeShell'
import { elevatedCommand } from './elevation'
import { classifyVirtualMicInstallError, mapVirtualMicInstallOutcome } from './installOutcome'
import { buildWindowsVirtualMicStatus, type HelperStatus } from './virtualMicStatus'

const HELPER = 'C:\\Program Files\\Rovuze\\helper.exe'
const PACKAGE = 'D:\\drivers\\rovuzevmic.inf'
/**
 * Hoisted because vi.mock calls are moved above the imports, and their factories would otherwise
 * meet this object before it exists.
 */
const { machine } = vi.hoisted(() => ({
  machine: {
    status: {} as object,
    /** What the elevated installer does, given its result file. */
    install: (_resultFile: string): { code?: number | string; killed?: boolean; stderr?: string } => ({}),
    packageFile: null as string | null,
    resultFile: '',
  },
}))
vi.mock('@shared/systemName', () => ({ systemName: 'win32', isWindows: true }))
vi.mock('../../device/nativeParts', () => ({
  isWindowsHelperAvailable: () => true,
  resolveWindowsHelper: () => HELPER,
}))
vi.mock('./driverPackage', () => ({ findVirtualMicDriverInf: () => machine.packageFile }))
vi.mock('node:child_process', () => ({
  execFile(program: string, args: string[], _options: object, done: (...results: unknown[]) => void) {
    if (program === HELPER) {
      // The status follows a line that isn't JSON, and lines end in \r\n, so the reader has to
      // search for the line with the brace and cope with the carriage return.
      done(null, `Virtual microphone helper\r\n${JSON.stringify(machine.status)}\r\n`, '')
      return { stdin: null }
    }
    // The last argument holds the PowerShell text, in which the path after --result runs up to a
    // closing quote. The pattern takes no spaces, so a result path with one would fail here.
    machine.resultFile = /--result (\S+?)'/.exec(args.at(-1)!)![1]!
    const { stderr = '', ...failure } = machine.install(machine.resultFile)
    // An empty object from install means success and becomes a null error. With a code or killed,
    // the object itself stands in for the error that execFile hands to its callback.
    done('code' in failure || failure.killed ? failure : null, '', stderr)
    return { stdin: null }
  },
}))

/**
 * Passes the support checks and the driver check as it is, so that a row has to spoil only what it
 * is about. It names no minimum build, and its own build is exactly the lowest one accepted.
 */
const READY: HelperStatus = {
  type: 'status',
  osBuild: 19_041,
  osSupported: true,
  arch: 'x64',
  driverInstalled: true,
  interfacePresent: true,
  relayReady: true,
  relayProtocolVersion: 1,
  expectedProtocolVersion: 1,
}

// The architecture is pinned so that the tests also run on other machines: the status code would
// otherwise answer without asking the helper.
beforeEach(() => {
  Object.defineProperty(process, 'arch', { value: 'x64' })
  Object.assign(machine, { status: READY, packageFile: PACKAGE, install: () => ({}) })
  vi.spyOn(console, 'warn').mockReturnValue()
})

const FACTS = {
  platform: 'win32',
  arch: 'x64',
  isHelperAvailable: true,
  driverPackageAvailable: true,
  relayRunning: false,
}
// Several rows pin the order of the checks. Build 19040 without loopback is too old, because the
// build is compared first. Build 19041 with both osSupported and loopback false is told as a
// loopback problem, because that is looked at before osSupported. A minimum of 0 in the last row
// counts as not given, so 19041 still applies.
it.each([
  ['not-windows', { platform: 'darwin', arch: 'arm64' }, READY],
  ['arch-unsupported', { arch: 'ia32' }, READY],
  ['arch-unsupported', {}, { ...READY, arch: 'arm64' }],
  ['helper-missing', { isHelperAvailable: false }, null],
  ['helper-missing', {}, null],
  ['system-too-old', {}, { ...READY, osBuild: 19_040, processLoopbackSupported: false }],
  ['system-too-old', {}, { ...READY, osSupported: false }],
  ['loopback-unsupported', {}, { ...READY, osSupported: false, processLoopbackSupported: false }],
  ['ok', {}, { ...READY, minimumOsBuild: 0 }],
])('tells %s by %j and %j', (supportReason, facts, status) => {
  const built = buildWindowsVirtualMicStatus({ ...FACTS, ...facts }, status)
  expect(built).toMatchObject({ supportReason, supported: supportReason === 'ok', minimumOsBuild: 19_041 })
})

// Each row holds the installer's report, the status that the helper gives afterwards, and the
// expected result. The installer ends without an error in all of them, so a failure can come only
// from the status. A relay that isn't ready is accepted in the second row because the report asks
// for a restart.
it.each<[object, HelperStatus, Partial<WindowsVirtualMicInstallResult>]>([
  [{ type: 'installed' }, READY, { outcome: 'installed', rebootRequired: false }],
  [
    { type: 'installed', rebootRequired: true },
    { ...READY, relayReady: false },
    { outcome: 'reboot-required', rebootRequired: true },
  ],
  [
    { type: 'installed' },
    { ...READY, relayProtocolVersion: 2 },
    { outcome: 'failed', failureStage: 'verify', errorCode: 'relay_protocol_mismatch', exitCode: 0 },
  ],
  [
    { type: 'installed' },
    { ...READY, interfacePresent: false, deviceProblemCode: 52 },
    { errorCode: 'device_not_started', message: expect.stringContaining('(problem code 52)') as string },
  ],
  [
    { type: 'installed' },
    { ...READY, driverInstalled: false, relayReady: false },
    { errorCode: 'device_not_created' },
  ],
])('believes an installer that reports %j only when the system shows %j', async (report, after, expected) => {
  const { call } = serveAlone(serveWindowsSound)
  // The status changes only when the installer runs, so whatever is read before that still sees
  // the machine as it was.
  machine.install = (resultFile) => {
    writeFileSync(resultFile, JSON.stringify(report))
    machine.status = after
    return {}
  }
  expect(await call(SHELL_CALL.INSTALL_WINDOWS_VIRTUAL_MIC_DRIVER)).toMatchObject(expected)
  // The result file must be gone after success and after a failed verification alike.
  expect(existsSync(machine.resultFile)).toBe(false)
})

// The steps share one machine and build on each other: what one of them sets stays set for the
// next.
it('reports an installation that failed, ran out of time or has nothing to install', async () => {
  const { call } = serveAlone(serveWindowsSound)
  const install = () => call<WindowsVirtualMicInstallResult>(SHELL_CALL.INSTALL_WINDOWS_VIRTUAL_MIC_DRIVER)
  machine.install = (resultFile) => {
    writeFileSync(resultFile, '{"type":"error","message":"SetupDiCallClassInstaller: win32 error 5"}')
    return { code: 1 }
  }
  expect(await install()).toMatchObject({
    errorCode: 'setupapi_failed_5',
    failureStage: 'helper',
    exitCode: 1,
  })
  // Killed without a code is how a timeout arrives, so there is no exit code to report.
  machine.install = () => ({ killed: true })
  expect(await install()).toMatchObject({ outcome: 'failed', errorCode: 'timeout', exitCode: null })
  // Node puts a text into code when the program couldn't be started, and a number when it ran and
  // failed. Only the number is an exit code.
  machine.install = () => ({ code: 'ENOENT' })
  expect(await install()).toMatchObject({
    errorCode: 'elevation_launcher_failed',
    message: 'powershell launch failed: ENOENT',
  })
  machine.packageFile = null
  expect(await install()).toMatchObject({ outcome: 'failed', errorCode: 'driver_package_missing' })
  // The package is still missing here, so this also shows that an unsupported system is told
  // before a missing package.
  machine.status = { ...READY, osBuild: 1 }
  expect(await install()).toMatchObject({ outcome: 'unsupported' })
})

// The columns are exit code, error text, message, outcome and error code. Exit code 1223 is enough
// for a cancellation whatever the text says, while with exit code 1 the text decides. A
// cancellation carries no error code.
it.each([
  [1223, 'ROVUZE_ELEVATION_ERROR: no', '', 'cancelled', undefined],
  [1, 'The operation was canceled by the user.', 'x', 'cancelled', undefined],
  [1, 'ROVUZE_ELEVATION_ERROR: Access is denied', '', 'failed', 'elevation_failed'],
  [3, '', '', 'failed', 'elevation_required'],
  [null, 'noise', '', 'failed', 'unknown'],
  [7, 'noise', '', 'failed', 'helper_failed'],
])('maps exit code %s with %j and %j', (exitCode, errorText, message, outcome, errorCode) => {
  const mapped = mapVirtualMicInstallOutcome(exitCode, errorText, message)
  expect([mapped.outcome, mapped.errorCode]).toEqual([outcome, errorCode])
  // The marker is there for the code that reads the error text, and people must not see it in a
  // message.
  expect(mapped.message ?? '').not.toContain('ROVUZE_ELEVATION_ERROR')
})

// The number of a win32 error is appended to the code when the message has one. "timeouts are set"
// must stay unknown, so a word that merely contains "timeout" isn't enough.
it.each([
  ['UpdateDriverForPlugAndPlayDevices failed, win32 error 5', 'update_driver_failed_5'],
  ['UpdateDriverForPlugAndPlayDevices failed', 'update_driver_failed'],
  ['the device did not start (problem code 10)', 'device_not_started'],
  ['Administrator rights are needed', 'elevation_required'],
  ['the operation timed out', 'timeout'],
  ['timeouts are set', 'unknown'],
  ['', 'unknown'],
])('classifies %j as %s', (message, code) => expect(classifyVirtualMicInstallError(message)).toBe(code))

/** Reads single-quoted PowerShell texts by its grammar: any single quote ends one, two of them are one. */
function powerShellTexts(command: string): string[] {
  // PowerShell treats these four curly quotes like the straight one, so a path with ’ in it could
  // end a text early.
  const quote = /['\u2018\u2019\u201A\u201B]/
  const texts: string[] = []
  for (let at = 0; at < command.length; at += 1) {
    if (!quote.test(command[at]!)) continue
    let text = ''
    // Goes on until a quote that has no other quote behind it. In 'it''s' the first quote of the
    // pair is skipped and the second joins the text, which gives it's.
    for (at += 1; !quote.test(command[at]!) || quote.test(command[at + 1] ?? ''); at += 1) {
      if (quote.test(command[at]!)) at += 1
      text += command[at]
    }
    texts.push(text)
  }
  return texts
}

/** Splits a command line as Windows programs do. */
function windowsArguments(line: string): string[] {
  const args: string[] = []
  let current: string | null = null
  let isQuoted = false
  // Each match takes a run of backslashes and the one character after it. The last match is empty
  // and stands at the end of the line, where it pushes the argument that is still open.
  for (const [, slashes = '', next = ''] of line.matchAll(/(\\*)([^\\]|$)/g)) {
    // Backslashes count in pairs only before a double quote, and an odd one left over makes that
    // quote literal. Three of them and a quote give one backslash and a quote in the text;
    // elsewhere they stay as they are.
    const isEscaped = next === '"' && slashes.length % 2 === 1
    const text: string = next === '"' ? '\\'.repeat(Math.floor(slashes.length / 2)) : slashes
    // A quote alone is enough to begin an argument, so "" yields an empty one and not none.
    if (slashes || next.trim() || isQuoted) current = (current ?? '') + text
    if (next === '"' && !isEscaped) isQuoted = !isQuoted
    else if (isQuoted || next.trim()) current = (current ?? '') + next
    else if (current !== null) {
      args.push(current)
      current = null
    }
  }
  return args
}

// The rows hold what quoting gets wrong most easily: curly quotes, a quote followed by text that
// would run as a command, double quotes after backslashes, a backslash at the end, and an empty
// argument.
it.each([
  ['C:\\Program Files\\O’Neill\\helper.exe', ['install', '--inf', 'C:\\it’s ‘quoted‛ ‚here\\x.inf']],
  ["C:\\'; Remove-Item C:\\ -Recurse; '\\h.exe", ["a'b", 'say "hi" \\"', 'ends with \\', '', 'C:\\plain\\']],
])('hands %j its arguments unchanged, and PowerShell nothing else', (program, args) => {
  const texts = powerShellTexts(elevatedCommand(program, args))
  const [preference, file, list, marker, ...rest] = texts
  // The command may hold exactly four quoted texts. A value that ended its quotes early would
  // change them or leave more in rest.
  expect([preference, file, marker, rest]).toEqual(['Stop', program, 'ROVUZE_ELEVATION_ERROR: ', []])
  expect(windowsArguments(list!)).toEqual(args)
})

it('serves the virtual microphone to the main window alone', () => {
  // The rules are picked by channel name, so a further virtual microphone channel breaks the count
  // below until it is considered here.
  const rules = serveAlone(serveWindowsSound).channels.answer.mock.calls.flatMap(([channel, , rule]) =>
    String(channel).includes('VIRTUAL_MIC') ? [rule] : [],
  )
  expect(rules).toHaveLength(3)
  for (const rule of rules) {
    expect(rule).toMatchObject({ isMainWindowOnly: true, refusal: 'Invalid virtual microphone window' })
  }
})
