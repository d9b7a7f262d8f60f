/**
 * Offers another attempt in the membership section of the settings.
 */
export default {
  retry: 'Retry',
}
