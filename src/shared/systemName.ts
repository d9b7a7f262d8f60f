/**
 * The operating system's name, as the shell and its bridge know it. `ROVUZE_PLATFORM` names another one,
 * so that what exists on macOS or Windows only can be run and tested anywhere.
 */
export const systemName = (process.env.ROVUZE_PLATFORM || process.platform) as NodeJS.Platform

export const isMac = systemName === 'darwin'
export const isWindows = systemName === 'win32'
