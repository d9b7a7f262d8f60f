/**
 * Announces new features and gives the button that dismisses the notice.
 */
export default {
  newUpdate: 'New features available',
  understood: 'Got it',
}
