/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: 'This browser is not supported',
      description:
        'Please update to the latest Chrome, Edge, Safari or Firefox, or use the desktop or mobile app.',
    },
    failed: {
      title: 'The app failed to start',
      description: 'Please reload the page. If the problem continues, check your network or update the app.',
    },
    reload: 'Reload',
  },
}
