/**
 * Keeps a volume within 0 to 1, so 1.4 becomes 1.
 */
export const clampVolume = (volume: number): number => Math.min(1, Math.max(0, volume))
