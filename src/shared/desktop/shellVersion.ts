/** Versions of the shell. One set serves every system today. */
export const shellVersionName = (_system: NodeJS.Platform): string => '3.0.0'
export const shellVersionCode = (_system: NodeJS.Platform): number => 300000
