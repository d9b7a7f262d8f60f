/**
 * Words the page that explains how to add widgets. The {platform} slot makes one title serve
 * several tutorials: "iOS" gives "iOS tutorial".
 */
export default {
  title: 'Widgets',
  description: 'View your translation time at a glance.',
  howToAdd: 'How to add',
  tutorialTitle: 'How to add widgets',
  platform: 'Platform',
  lockScreen: 'iOS Lock Screen',
  tutorial: '{platform} tutorial',
  usage: 'Usage',
  used: 'Used',
  left: 'Left',
  play: 'Play',
  videoPlaceholder: 'The video is being prepared',
}
