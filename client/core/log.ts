import { isDesktop } from './platform/desktop'
import { classifyApiEnvironment } from './region/endpoints'
import { configuredBases } from './region/settings'

const LEVELS = ['debug', 'info', 'warn', 'error'] as const
export type LogLevel = (typeof LEVELS)[number]

/** The platform's own writers, saved before anything replaces them. */
const writers = {
  log: console.log.bind(console),
  debug: console.debug.bind(console),
  info: console.info.bind(console),
  warn: console.warn.bind(console),
  error: console.error.bind(console),
}
const drop = (): void => undefined

/** Lets lines from this level up through to the console, or none at all. */
export function enableLogs(enabled: boolean, level: LogLevel = 'debug'): void {
  console.log = enabled ? writers.log : drop
  for (const name of LEVELS) {
    const isWanted = enabled && LEVELS.indexOf(name) >= LEVELS.indexOf(level)
    console[name] = isWanted ? writers[name] : drop
  }
}

/** The client talks to the console only where it is being tested. */
export function initConsoleLog(): void {
  enableLogs(classifyApiEnvironment(configuredBases().apiBaseUrl) === 'test')
}

/** A lost recording must leave a trace, also while the console is muted. */
export function logDesktopRecordingError(message: string, detail?: unknown): void {
  if (isDesktop()) writers.error(`[RecordingStorage] ${message}`, detail)
}
