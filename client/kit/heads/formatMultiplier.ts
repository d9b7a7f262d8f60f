/** 3x, 1.5x */
export const formatMultiplier = (multiplier: number): string =>
  `${Number.isInteger(multiplier) ? multiplier : multiplier.toFixed(1)}x`
