/**
 * Prompts a browser user to continue in the app, with separate wording for presentations.
 */
export default {
  bannerLabel: 'Open app prompt',
  speechTitle: 'Open Rovuze App',
  speechBody: 'Join this presentation in the app for a more stable experience.',
  defaultTitle: 'Open Rovuze App',
  defaultBody: 'Continue in the app for a more stable experience.',
  open: 'Open App',
  close: 'Close',
}
